/*
 * Checks how saved records become a tree and how a tree or stored records become the lines of a
 * summary. The first group maps records and reads the drawn fields or the save; the second fills a
 * tree, runs it through the filter and completion used for saving, and expects the same lines from
 * both forms.
 */
import { describe, expect, it } from 'vitest'
import { completeObservations } from '../../domain/encounterBuild'
import { ObservationFilter, type ObservationSource } from '../../domain/observationFilter'
import { answer, aTree, field, saved, toSave } from '../testForms'
import type { MultiSelectObservation } from './multiSelectObservation'
import { ObservationMapper } from './observationMapper'
import { drawnMembersOf, type SavedNode } from './treeNode'

const mapper = new ObservationMapper()
/**
 * The value goes into the identifier, so readings in one test need different values to count as
 * separate records.
 */
const reading = (value: number) => ({ ...saved('Home Sugar Reading', value), uuid: `reading ${value}` })

describe('a tree', () => {
  // Two copies are configured. One saved reading leaves the second field empty, and three readings
  // give three fields, so the setting never hides saved data. The saved list is shown in reverse
  // order, 110 first.
  it.each([
    [[], [undefined, undefined]],
    [[90], [90, undefined]],
    [
      [90, 100, 110],
      [110, 100, 90],
    ],
  ])('with the saved copies %j of two configured has the fields %j', (values, fields) => {
    const root = aTree('Chronic Care Review', { 'Home Sugar Reading': { multiple: 2 } }, values.map(reading))
    const copies = drawnMembersOf(root).filter(({ label }) => label === 'Home Sugar Reading')
    expect(copies.map(node => (node as SavedNode).value)).toEqual(fields)
  })

  it('is taken over as it is from a list that holds it', () => {
    const root = aTree('Nutrition')
    // The list also holds a null and another set, which must be passed over. toBe demands the very
    // same object, so unsaved edits in the tree survive.
    expect(mapper.map([null, saved('Vitals', []), root], answer('Nutrition'))).toBe(root)
  })

  it('shows nothing that was voided, at any depth', () => {
    const gone = (observation: ReturnType<typeof saved>) => ({ ...observation, voided: true })
    const ulcer = saved('Ulcer', [saved('Ulcer Width', 2), gone(saved('Ulcer Site', 'Toe'))])
    // Voided records occur as a whole set, as a member and inside a nested group. Of all these
    // only the width of 2 may remain.
    const list = [
      gone(saved('Chronic Care Review', [reading(1)])),
      saved('Chronic Care Review', [gone(reading(90)), ulcer]),
    ]
    expect(toSave(mapper.map(list, answer('Chronic Care Review')))).toBe('Ulcer[Ulcer Width=2]')
  })

  it('keeps a saved member that the set no longer lists, and the group around it', () => {
    // Pulse does not belong to Nutrition. Clearing Weight voids the one listed member, but the
    // group must stay because it still contains the pulse.
    const root = aTree('Nutrition', {}, [saved('Weight', 50), saved('Pulse', 80)])
    field(root, 'Weight').value = ''
    expect(toSave(root)).toBe('-Weight, Pulse=80')
    expect(new ObservationFilter().filter([root])[0]?.voided).toBe(false)
  })
})

describe('the summary', () => {
  const config = {
    'Foot Check': { grid: true },
    'Advice Topics': { multiSelect: true },
    'Home Medicine': { isTabular: true },
  }
  const lines = (observations: readonly ObservationSource[]) =>
    mapper
      .getObservationsForView(observations, config)
      .map(line => `${line.label}: ${'getValues' in line ? line.getValues() : line.value}`)

  it('reads the same from a tree and from what a device has stored of it', () => {
    const root = aTree('Chronic Care Review', config)
    const values = {
      Illness: answer('Sugar Disease'),
      'Illness Duration': 3 * 1440,
      'Illness Control Unknown': true,
      'Tablets a Day': 0,
      'Taken Regularly': false,
      'Left Foot': answer('Numb'),
      'Right Foot': answer('Painful'),
      'Ulcer Width': 4,
    }
    for (const [name, value] of Object.entries(values)) field(root, name).value = value
    // The ulcer is removed after its width was filled in, so the 4 must not appear in either
    // summary.
    Object.assign(field(root, 'Ulcer'), { voided: true, hidden: true })
    field<MultiSelectObservation>(root, 'Advice Topics').toggleSelection(answer('Diet'))
    const stored = completeObservations(
      { patientUuid: 'p', observations: new ObservationFilter().filter([root]) },
      new Date(),
      () => 'u',
      true,
    )
    const expected = [
      'Illness: Sugar Disease since 3 Days',
      'Control: Yes',
      'Tablets a Day: 0',
      'Taken Regularly: No',
      'Foot Check: Numb, Painful',
      'Advice Topics: Diet',
    ]
    // The zero and the No have lines of their own, which shows that falsy answers are not mistaken
    // for missing ones.
    expect(lines([root])).toEqual(expected)
    expect(lines(stored)).toEqual(expected)
    expect(mapper.getGridObservationDisplayValue(field(root, 'Foot Check').toRecord())).toBe('Numb, Painful')
    // The text for the grid is put together from its members on request and is not written back to
    // the group.
    expect(field(root, 'Foot Check').value).toBeUndefined()
  })

  it('has no line for a grid or a yes/no question without an answer, and names an answer by its short name', () => {
    expect(lines([aTree('Chronic Care Review', config)])).toEqual([])
    expect(lines([saved('Illness', 'Sugar Disease')])).toEqual(['Illness: Diabetes'])
  })
})
