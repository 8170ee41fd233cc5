import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../behaviours/PopOver'
import { patternValidate, validateOn } from './fieldValidity'
import { ZkForm } from './ZkForm'

const PopOver = ({ name, autoclose }: { name: string; autoclose?: boolean }) => (
  <ZkPopOver autoclose={autoclose}>
    <ZkPopOverTrigger>{name}</ZkPopOverTrigger>
    <ZkPopOverTarget>{`${name} shown`}</ZkPopOverTarget>
  </ZkPopOver>
)
const press = (name: string) => userEvent.click(screen.getByText(name))
const shown = () =>
  screen
    .queryAllByText(/ shown$/)
    .filter(target => !target.hidden)
    .map(target => target.textContent)

it('opens a pop-over by its trigger and closes it by the presses that its page and autoclose name', async () => {
  render(
    <>
      <div className="reg-wrapper">
        <PopOver name="In page" />
        <p>Page text</p>
      </div>
      <PopOver name="Firm" />
      <PopOver name="Loose" autoclose />
      <p>Elsewhere</p>
    </>,
  )
  for (const name of ['In page', 'Firm', 'Loose']) await press(name)
  expect(shown()).toEqual(['In page shown', 'Firm shown', 'Loose shown'])
  await press('Loose shown')
  expect(shown()).toEqual(['In page shown', 'Firm shown'])
  await press('Firm')
  await press('Elsewhere')
  expect(shown()).toEqual(['In page shown'])
  await press('Page text')
  expect(shown()).toEqual([])
  await press('Firm')
  await userEvent.keyboard('{Escape}')
  expect(shown()).toEqual([])
})

function Login({ submit }: { submit: (name: string) => void }) {
  const [name, setName] = useState('')
  return (
    <ZkForm autofillable onSubmit={() => submit(name)} aria-label="Login">
      <input
        aria-label="Name"
        value={name}
        onChange={event => setName(event.target.value)}
        ref={validateOn(name.startsWith('n'))}
      />
      <button type="submit">Log in</button>
    </ZkForm>
  )
}

it('submits a form only when its fields are valid, with what the browser filled in by itself', async () => {
  const submit = vi.fn()
  render(<Login submit={submit} />)
  await press('Log in')
  expect([submit.mock.calls, screen.getByRole('form').className]).toEqual([[], 'submitted-with-error'])
  // As a password manager does it: without any event.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(
    screen.getByLabelText('Name'),
    'nurse',
  )
  await press('Log in')
  expect([submit.mock.calls, screen.getByRole('form').className]).toEqual([[['nurse']], ''])
})

it('takes the form that a field must have from the configuration', () => {
  const rules = { phone: { pattern: '[0-9]+', errorMessage: 'Digits only' } }
  expect(patternValidate(rules, 'phone')).toEqual({ pattern: '[0-9]+', title: 'Digits only', type: 'text' })
  expect(patternValidate(rules, 'name')).toEqual({})
})
