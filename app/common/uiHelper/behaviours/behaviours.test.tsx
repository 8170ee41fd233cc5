import { act, cleanup, render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { ServicesContext } from '../../page/screen'
import { PageSession } from '../../page/session'
import { ProviderDirective } from '../display/ProviderDirective'
import { useFocusOn } from '../forms/focus'
import { zkConfirmClick } from '../leaving/confirmations'
import { dateConverter } from '../pickers/dateConverter'
import { useAutoScroll, useScrollToObsElement } from './scroll'
import { ZkShow } from './ZkShow'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it.each([
  [{ creatorName: 'Asha', providerName: 'Asha' }, 'Asha'],
  [{ creatorName: 'Asha', providerName: 'Bimal' }, 'Asha on behalf of Bimal'],
  [{ providerName: 'Bimal', providerDate: new Date(2015, 2, 5, 14, 30) }, 'Bimal 2:30 pm '],
])('says who recorded something: %j', (who, text) => {
  const services = { $zanvikTranslate: { translate: String } }
  const line = (
    <ServicesContext value={services}>
      <ProviderDirective {...who} />
    </ServicesContext>
  )
  expect(render(line).container.textContent).toBe(text)
})

function Search({ wanted }: { wanted: boolean }) {
  const input = useRef<HTMLInputElement>(null)
  useFocusOn(input, wanted)
  return <input ref={input} />
}

it('takes the focus each time a condition comes true, and not while it stays so', () => {
  vi.useFakeTimers()
  const focus = vi.spyOn(HTMLElement.prototype, 'focus')
  const { rerender } = render(<Search wanted={false} />)
  const counts = [true, true, false, true].map(wanted => {
    rerender(<Search wanted={wanted} />)
    vi.runAllTimers()
    return focus.mock.calls.length
  })
  expect(counts).toEqual([1, 1, 1, 2])
})

function Group({ observation }: { observation: { scrollToElement: boolean } }) {
  const frame = useRef<HTMLFieldSetElement>(null)
  useScrollToObsElement(frame, observation)
  return <fieldset ref={frame} tabIndex={-1} />
}

it('brings an added group into view once', () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReturnValue()
  const observation = { scrollToElement: true }
  render(<Group observation={observation} />)
  expect(document.activeElement).toBe(screen.getByRole('group'))
  render(<Group observation={observation} />)
  expect(scrollTo).toHaveBeenCalledTimes(1)
})

it('brings a group that is added in a dialog into view there, and leaves the page behind it alone', () => {
  const inPage = vi.spyOn(window, 'scrollTo').mockReturnValue()
  const scrollTo = vi.fn()
  render(
    <dialog ref={dialog => void Object.assign(dialog ?? {}, { scrollTo })}>
      <Group observation={{ scrollToElement: true }} />
    </dialog>,
  )
  expect([scrollTo.mock.calls.length, inPage.mock.calls.length]).toEqual([1, 0])
})

function Screen({ opensAt }: { opensAt: boolean }) {
  useAutoScroll('results', opensAt)
  return <section id="results" />
}

it('opens a screen at one of its parts where that is wanted, and leaves the next at its top', () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReturnValue()
  for (const opensAt of [false, true]) render(<Screen opensAt={opensAt} />).unmount()
  expect(scrollTo.mock.calls.map(([to]) => (to as ScrollToOptions).top)).toEqual([0, -55, 0])
})

it('acts on a press only once it is confirmed', () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  const remove = vi.fn()
  const press = zkConfirmClick(remove, 'Remove Malaria?')
  press()
  expect(remove).not.toHaveBeenCalled()
  zkConfirmClick(remove)()
  expect([confirm.mock.calls.flat(), remove.mock.calls.length]).toEqual([['Remove Malaria?', 'Are you sure?'], 1])
})

it('edits the day of a date, in local time', () => {
  expect([dateConverter.toField(new Date(2017, 2, 5, 23, 30)), dateConverter.toField(null)]).toEqual(['2017-03-05', ''])
  expect([dateConverter.toModel('2017-03-05'), dateConverter.toModel('')]).toEqual([new Date(2017, 2, 5), null])
})

it('shows in a print what is folded away on the screen', () => {
  const session = new PageSession()
  render(
    <ServicesContext value={{ session }}>
      <ZkShow when={false}>Notes</ZkShow>
    </ServicesContext>,
  )
  expect(screen.getByText('Notes').hidden).toBe(true)
  act(() => void Object.assign(session, { isBeingPrinted: true }))
  expect(screen.getByText('Notes').hidden).toBe(false)
})
