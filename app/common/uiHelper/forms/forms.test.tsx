import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../behaviours/PopOver'
import { textDemands, validateOn } from './fieldValidity'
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

const PHONE = { pattern: '[0-9 ()+-]{6,20}', errorMessage: 'A phone number' }
const WORD = { pattern: '[A-Za-z]+', errorMessage: 'One word' }
const FILLED = { pattern: '.*', errorMessage: 'Anything' }

it.each([
  ['02 (555) 17', { rule: PHONE }, true],
  ['\u202a02\u00a0555 17\u202c', { rule: PHONE }, true],
  ['call me please', { rule: PHONE }, false],
  ['Devi ', { rule: WORD }, true],
  ['Devi Tara ', { rule: WORD }, false],
  ['', { rule: PHONE }, true],
  ['', { rule: FILLED, required: true }, false],
  [' ', { rule: FILLED, required: true }, false],
  [' ', { rule: FILLED }, true],
  ['Ana', { required: true }, true],
  // Nothing reads this pattern.
  ['Ana', { rule: { pattern: '(', errorMessage: '' } }, true],
])('takes %j for a field with %j: %s', (text, demands, isValid) => {
  render(<input aria-label="Field" value={text} readOnly={false} onChange={() => {}} {...textDemands(text, demands)} />)
  const field = screen.getByLabelText<HTMLInputElement>('Field')
  expect(field.checkValidity()).toBe(isValid)
  cleanup()
})
