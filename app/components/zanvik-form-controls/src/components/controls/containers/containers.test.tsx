import { act, cleanup, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it } from 'vitest'
import { aGroup, anObs, aSection, aTable, saved } from '../../../testForms'
import { showForm } from '../testForm'

afterEach(cleanup)

const open = () => screen.getAllByRole('button', { expanded: true }).map(button => button.textContent)
const toggle = (name: string) => userEvent.click(screen.getByRole('button', { name }))

it('sections and groups stand as the person put them until the host says otherwise', async () => {
  const { container } = showForm([aSection(1, [aGroup(2, [anObs(3)])]), aSection(4, [anObs(5)])], { collapse: true })
  expect(screen.queryAllByRole('button', { expanded: true })).toEqual([])
  await toggle('Control 1')
  await toggle('Control 2')
  await userEvent.type(screen.getByLabelText('Control 3'), 'text')
  expect(open()).toEqual(['Control 1', 'Control 2'])
  act(() => container.setProperties({ collapse: false }))
  await toggle('Control 4')
  expect(open()).toEqual(['Control 1', 'Control 2'])
})

it('an untouched form closes its sections again with each addition; what is added is open, and what is first opened late is closed inside', async () => {
  showForm([aSection(1, [anObs(2)], { addMore: true }), aSection(3, [aGroup(4, [anObs(5)])])], { collapse: true })
  await toggle('Control 1')
  await toggle('Add')
  expect(
    screen.getAllByRole('button', { name: 'Control 1' }).map(button => button.getAttribute('aria-expanded')),
  ).toEqual(['false', 'true'])
  await userEvent.type(screen.getAllByLabelText('Control 2')[1] as HTMLElement, 'text')
  await toggle('Control 3')
  await toggle('Add')
  expect(open()).toEqual(['Control 1', 'Control 1', 'Control 3'])
})

it('after a refused save whatever hides an error shows it until that is mended, and nothing else opens', async () => {
  const { container } = showForm(
    [
      aSection(1, [aGroup(2, [anObs(3, 'Numeric', { hiAbsolute: 40 })])]),
      aSection(4, [anObs(5)]),
      anObs(6, 'Numeric', { hiAbsolute: 40 }),
      anObs(7),
    ],
    {
      collapse: true,
      observations: [saved('2-0', undefined, { groupMembers: [saved('3-0', 400)] }), saved('6-0', 60)],
      script:
        'form => { form.getById(1).setHidden(true); form.getById(6).setHidden(true); form.getById(7).setHidden(true) }',
    },
  )
  const isSeen = (name: string) => !screen.queryByLabelText(name)?.closest('.hidden, .closing-group-controls')
  expect([screen.queryByLabelText('Control 3'), isSeen('Control 6')]).toEqual([null, false])
  act(() => container.showErrors())
  expect([open(), isSeen('Control 3'), isSeen('Control 6'), isSeen('Control 7')]).toEqual([
    ['Control 1', 'Control 2'],
    true,
    true,
    false,
  ])
  await userEvent.clear(screen.getByLabelText('Control 3'))
  await userEvent.type(screen.getByLabelText('Control 3'), '24')
  expect([isSeen('Control 3'), container.getValue().errors?.length]).toEqual([true, 1])
  act(() => container.showErrors())
  expect([isSeen('Control 3'), isSeen('Control 6')]).toEqual([false, true])
})

it('a disabled section disables what is inside, and still opens and closes', async () => {
  showForm(
    [
      aSection(1, [anObs(2), aGroup(3, [anObs(4, 'Boolean', { options: [{ name: 'Yes', value: true }] })])], {
        addMore: true,
      }),
    ],
    {
      script: 'form => form.get("Control 1").setEnabled(false)',
    },
  )
  const disabled = () =>
    [...screen.queryAllByRole('textbox'), ...screen.queryAllByRole('button')].filter(field =>
      field.matches(':disabled'),
    )
  expect(disabled().map(field => field.getAttribute('aria-label') ?? field.textContent)).toEqual(['', 'Add', 'Yes'])
  await toggle('Control 1')
  expect(open()).toEqual(['Control 3'])
})

it('a table has its headers above its cells', () => {
  const table = aTable(1, [anObs(2), anObs(3)])
  showForm([
    { ...table, columnHeaders: [{ value: 'Right' }, { value: 'Left' }] },
    { ...table, id: '4', columnHeaders: undefined },
  ])
  expect(
    [...document.querySelectorAll('.table-controls > .header')].map(header =>
      [...header.children].map(cell => cell.textContent),
    ),
  ).toEqual([['Right', 'Left'], []])
})
