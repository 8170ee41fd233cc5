import { createEvent, fireEvent } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Spinner } from './spinner'

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<section id="vitals"><div>120/80</div></section><section id="empty"></section>'
})
afterEach(() => vi.useRealTimers())

const overlay = () => document.getElementById('overlay')
const looks = () => [overlay()?.hidden, overlay()?.className]

it('keeps one overlay until the last call has ended, and brings it back at once during its fade', () => {
  const spinner = new Spinner()
  const first = spinner.show()
  const second = spinner.show()
  spinner.hide(first)
  spinner.hide(first)
  expect(looks()).toEqual([false, 'shown'])
  spinner.hide(second)
  expect(looks()).toEqual([false, ''])
  const third = spinner.show()
  vi.advanceTimersByTime(300)
  expect(looks()).toEqual([false, 'shown'])
  spinner.hide(third)
  vi.advanceTimersByTime(300)
  expect(overlay()?.hidden).toBe(true)
  expect(document.querySelectorAll('#overlay')).toHaveLength(1)
})

it('waits a turn, then hides before the caller hears of a failure, even of an early one', async () => {
  const spinner = new Spinner()
  const failed = spinner
    .forPromise(Promise.reject(new Error('no network')))
    .catch((failure: Error) => [failure.message, ...looks()])
  expect([overlay(), spinner.isWaiting]).toEqual([null, true])
  await vi.advanceTimersByTimeAsync(0)
  expect(await failed).toEqual(['no network', false, ''])
  expect(spinner.isWaiting).toBe(false)
})

it('lets no key, no text and no press through meanwhile, but leaves moving on, shortcuts and dialogs alone', () => {
  document.body.innerHTML = '<input id="pulse" value="8"><dialog open><input id="reason"></dialog>'
  const pulse = document.getElementById('pulse') as HTMLInputElement
  const reason = document.getElementById('reason') as HTMLInputElement
  const heard: string[] = []
  for (const type of ['keydown', 'click', 'input'])
    document.addEventListener(type, ({ target }) => heard.push(`${type} ${(target as Element).id}`))
  /** Composed text is written whatever the page says. */
  const compose = (field: HTMLInputElement, value: string) => {
    fireEvent(field, new InputEvent('beforeinput', { bubbles: true, cancelable: false }))
    fireEvent.input(field, { target: { value } })
  }
  const isStopped = (init: KeyboardEventInit) => !fireEvent(pulse, createEvent.keyDown(pulse, init))
  const spinner = new Spinner()
  const save = spinner.show()
  const KEYS = [
    { key: '9' },
    { key: 'Enter' },
    { key: 'ArrowUp' },
    { key: 'Tab' },
    { key: 'F5' },
    { key: 'r', ctrlKey: true },
  ]
  expect(KEYS.map(isStopped)).toEqual([true, true, true, false, false, false])
  fireEvent.click(pulse)
  compose(pulse, '88')
  expect([pulse.value, heard]).toEqual(['8', []])
  compose(reason, 'Late')
  fireEvent.click(reason)
  spinner.hide(save)
  compose(pulse, '89')
  expect([isStopped({ key: '9' }), pulse.value, reason.value]).toEqual([false, '89', 'Late'])
  expect(heard).toEqual(['input reason', 'click reason', 'input pulse', 'keydown pulse'])
})

it('covers one section, whose first call to end takes the loader away', () => {
  const spinner = new Spinner()
  const block = document.querySelector('#vitals div')
  const first = spinner.show('#vitals')
  const second = spinner.show('#vitals')
  expect([block?.className, block?.querySelectorAll('.dashboard-section-loader').length]).toEqual(['spinnable', 1])
  spinner.hide(first, '#vitals')
  expect([block?.className, block?.textContent, block?.children.length]).toEqual(['', '120/80', 0])
  spinner.hide(second, '#vitals')
  spinner.hide(spinner.show('#empty'), '#empty')
  expect(document.querySelector('#empty')?.innerHTML).toBe('')
})
