import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { Scripts } from '../../../../common/page/scripts/scripts'
import type { ControlDefinition, FormObservation } from '../contracts'
import { componentStore } from '../registry'
import { aForm, aHost, anObs, aSection, aTable, saved } from '../testForms'
import { AddMore } from './AddMore'
import { Container } from './Container'
import { ControlRows } from './ControlRows'
import type { ControlProps } from './controlProps'
import { Form } from './Form'
import { useForm } from './formContext'

const scripts = new Scripts()
const drawn = vi.fn()
const places = () => screen.getAllByRole('textbox').map(field => field.getAttribute('aria-label'))

/** The least that a control can be: its field, and what is told about it. */
function Field(props: ControlProps) {
  const { record, enabled, hasErrors } = props
  const form = useForm()
  const place = record.formFieldPath.split('.2/')[1]
  drawn(place)
  const change = (value: string) => form.onValueChanged(record.key, { value })
  return (
    <>
      <input
        aria-label={place}
        aria-invalid={hasErrors}
        disabled={!enabled}
        value={String(record.value.value ?? '')}
        onChange={event => change(event.target.value)}
      />
      <AddMore {...props} />
    </>
  )
}

const Box = (props: ControlProps) => (
  <fieldset>
    <AddMore {...props} />
    <ControlRows
      controls={props.metadata.controls}
      records={props.record.children}
      enabled={props.enabled}
      isInTable={props.metadata.type === 'table'}
    />
  </fieldset>
)

beforeAll(() => {
  componentStore.registerComponent('obsControl', Field)
  for (const type of ['section', 'table']) componentStore.registerComponent(type, Box)
  return scripts.ready()
})
beforeEach(() => void drawn.mockClear())
afterEach(cleanup)

function show(controls: ControlDefinition[], observations: readonly FormObservation[] = [], script = '') {
  const container = new Container(aHost(scripts), { metadata: aForm(controls, script), observations })
  render(<Form container={container} />)
  return container
}
const at = (row: number, column: number, flags = {}) => ({ flags: { location: { row, column }, ...flags } })

describe('a form on the screen', () => {
  it('stands in rows and columns, each control with its instances in the order of their numbers', () => {
    const controls = [
      anObs(1, 'Text', at(10, 0)),
      anObs(2, 'Text', at(2, 1, { sameLine: true })),
      anObs(3, 'Text', at(2, 0)),
      { ...anObs(4, 'Text', at(2, 0)), type: 'unknown' },
    ]
    show(controls, [saved('1-10', 'c'), saved('1-2', 'b')], 'form => form.getById(3).setHidden(true)')
    expect(places()).toEqual(['3-0', '2-0', '1-2', '1-10'])
    expect(screen.getAllByRole('textbox', { hidden: true }).map(field => field.parentElement?.className)).toEqual([
      'form-builder-column form-builder-column-0-index0 hidden',
      'form-builder-column form-builder-column-1-index0 same-line',
      'form-builder-column form-builder-column-0-index0',
      'form-builder-column form-builder-column-0-index0',
    ])
  })

  it('fills the free side of a table row, whose cells offer no further instances', () => {
    const more = { addMore: true }
    show([
      aTable(1, [
        anObs(2, 'Text', at(0, 0, more)),
        anObs(3, 'Text', at(1, 1)),
        anObs(4, 'Text', at(2, 0)),
        anObs(5, 'Text', at(2, 1)),
      ]),
    ])
    expect(screen.queryByRole('button')).toBeNull()
    const sides = [...document.querySelectorAll('fieldset .form-builder-row')].map(row =>
      [...row.children].map(cell => cell.className.match(/empty-\w+/)?.[0] ?? 'field'),
    )
    expect(sides).toEqual([
      ['field', 'empty-right'],
      ['empty-left', 'field'],
      ['field', 'field'],
    ])
  })

  it('adds after the last instance and removes all but the first, unless they are disabled', () => {
    const controls = [
      anObs(1, 'Text', { flags: { addMore: true } }),
      aSection(2, [anObs(3, 'Text', { flags: { addMore: true } })]),
    ]
    show(controls, [], 'form => form.get("Control 2").setEnabled(false)')
    fireEvent.click(screen.getAllByRole('button', { name: 'Add' })[0] as HTMLElement)
    expect(screen.getByRole('status').textContent).toBe('A new Concept 1 obsControl has been added')
    expect(places()).toEqual(['1-0', '1-1', '3-0'])
    const buttons = screen
      .getAllByRole('button')
      .map(button => [button.getAttribute('aria-label'), (button as HTMLButtonElement).disabled])
    expect(buttons).toEqual([
      ['Add', false],
      ['Remove', false],
      ['Add', true],
    ])
    fireEvent.click(screen.getByRole('button', { name: 'Remove' }))
    expect(places()).toEqual(['1-0', '3-0'])
    expect(screen.queryByRole('button', { name: 'Remove' })).toBeNull()
  })

  it('draws only the control that changed, and marks what is missing from the first change on', () => {
    show([anObs(1), anObs(2, 'Text', { flags: { mandatory: true } }), aSection(3, [anObs(4), anObs(5)])])
    const invalid = () =>
      screen.getAllByRole('textbox').filter(field => field.getAttribute('aria-invalid') === 'true').length
    expect(invalid()).toBe(0)
    drawn.mockClear()
    fireEvent.change(screen.getByLabelText('4-0'), { target: { value: 'a' } })
    expect(drawn.mock.calls.flat()).toEqual(['2-0', '4-0'])
    expect(invalid()).toBe(1)
  })

  it('is not red on opening for the first instance of a repeated section, but is for an added one', () => {
    show([
      aSection(1, [anObs(2, 'Text', { flags: { mandatory: true } })], { addMore: true }),
      anObs(3, 'Text', { flags: { mandatory: true } }),
    ])
    const marks = () => screen.getAllByRole('textbox').map(field => field.getAttribute('aria-invalid'))
    expect(marks()).toEqual(['false', 'false'])
    fireEvent.click(screen.getByRole('button', { name: 'Add' }))
    expect(marks()).toEqual(['true', 'true', 'true'])
  })

  it('shows each notice for its full time', () => {
    vi.useFakeTimers()
    const container = show([])
    const { showNotification } = container.getState().form
    act(() => showNotification('First', 'success'))
    act(() => void vi.advanceTimersByTime(3000))
    act(() => showNotification('Second', 'error'))
    act(() => void vi.advanceTimersByTime(3999))
    expect(document.querySelector('.error-message-container')?.textContent).toBe('Second')
    act(() => void vi.advanceTimersByTime(1))
    expect(screen.getByRole('status').textContent).toBe('')
    vi.useRealTimers()
  })

  it('comes a screenful at a time when it is long, and is whole in what it hands back from the start', async () => {
    const ids = Array.from({ length: 60 }, (_, index) => index + 1)
    const container = show(
      ids.map(id => anObs(id)),
      [saved('60-0', 'last')],
    )
    expect(places()).toHaveLength(24)
    expect(container.getValue().observations).toHaveLength(1)
    await screen.findByDisplayValue('last', {}, { timeout: 10_000 })
    expect(places()).toEqual(ids.map(id => `${id}-0`))
  }, 20_000)
})
