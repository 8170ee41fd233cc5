import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentProps, useState } from 'react'
import { afterEach, expect, test } from 'vitest'
import { Input, NumberInput, type TypedNumber } from '../inputs'
import { isUnreadable } from './typedNumbers'

afterEach(() => {
  cleanup()
  document.documentElement.lang = 'en'
})

let held: TypedNumber = null

function Dose({ value: first = null, ...attributes }: Partial<ComponentProps<typeof NumberInput>>) {
  const [value, setValue] = useState(first)
  held = value
  return (
    <>
      <NumberInput {...attributes} value={value} onChange={setValue} />
      <button type="button" onClick={() => setValue(null)} />
    </>
  )
}

const field = () => screen.getByRole<HTMLInputElement>('textbox')

test.each([
  ['en', '6.5', 6.5],
  ['en', '6,5', '6,5'],
  ['en', '1,000', '1,000'],
  ['es', '6,5', 6.5],
  ['pt-BR', '-0,05', -0.05],
  ['fr', '1,050', 1.05],
  ['fr', '0.125', 0.125],
  ['pt-BR', '5.000', '5,000'],
  ['fr', '1.000,5', '1.000,5'],
  ['en', '3-4', '3-4'],
  ['en', '1e3', '1e3'],
])('in %s, "%s" stays as it is typed and is held as %j', async (language, typed, value) => {
  document.documentElement.lang = language
  render(<Dose />)
  await userEvent.type(field(), typed)
  expect([field().value, held, field().checkValidity()]).toEqual([typed, value, typeof value === 'number'])
  await userEvent.click(screen.getByRole('button'))
  expect([field().value, field().checkValidity()]).toEqual(['', true])
})

test('a stored number is shown with the decimal sign of the language', () => {
  document.documentElement.lang = 'fr'
  render(<Dose value={0.00000025} />)
  expect(field().value).toBe('0,00000025')
})

function Forgetful() {
  const [value, setValue] = useState<number | null>(null)
  return <Input type="number" value={value} onChange={text => setValue(Number(text) || null)} />
}

test('a comma stays, and refuses the form, though the owner keeps nothing of it', async () => {
  render(<Forgetful />)
  await userEvent.type(field(), '6,5')
  expect([field().value, field().checkValidity()]).toEqual(['6,5', false])
})

test('bounds and steps refuse the form', async () => {
  render(<Dose min={1} max={20} step={1} />)
  const isValid: boolean[] = []
  for (const typed of ['0', '2', '21', '2.5', '20']) {
    await userEvent.clear(field())
    await userEvent.type(field(), typed)
    isValid.push(field().checkValidity())
  }
  expect(isValid).toEqual([false, true, false, false, true])
})

test('digits beyond what a number can hold are no number', () => {
  expect(['8', '9'].map(digit => isUnreadable(digit.repeat(309)))).toEqual([true, true])
  expect(isUnreadable('8'.repeat(300))).toBe(false)
})
