/*
 * Checks how saved records become ordered entries, first in groups by date or concept, then along
 * the layout of the form they were recorded on. The records run through displayEntries in both
 * parts, so voiding and the folding of answers are tested along with the order. Results are
 * reduced to nested lists of values, which makes order and depth plain to compare.
 */
import { describe, expect, it } from 'vitest'
import type { ObservationRecord } from '../../records/encounter'
import { anObservation } from '../../records/testRecords'
import { displayEntries } from './displayEntries'
import { FormHeading, type FormLayout, formHierarchy, type ShownEntry } from './formHierarchy'
import { GroupingFunctions } from './groupingFunctions'

const DISPLAYS = { Signs: { multiSelect: true }, Feet: { grid: true } }

/**
 * A heading becomes an object with its label as key, any other entry its display value, so the
 * nesting of the result mirrors that of the form.
 */
const outline = (entry: ShownEntry): unknown =>
  entry instanceof FormHeading ? { [entry.label]: entry.groupMembers.map(outline) } : entry.getDisplayValue()

/**
 * The time serves as the encounter's uuid too, so records made with the same text belong to one
 * encounter.
 */
const at = (time: string, name: string, value: unknown, more = {}) =>
  anObservation(name, value, {
    encounterUuid: time,
    encounterDateTime: `2026-03-01T${time}`,
    observationDateTime: `2026-03-01T${time}`,
    ...more,
  })

describe('groups', () => {
  const grouped = (records: ObservationRecord[], by = GroupingFunctions.groupByEncounterDate) =>
    by(displayEntries(records, DISPLAYS)).map(({ value }) => value.map(outline))

  it('go by the minute, the newest first, in whatever time zone a record is dated', () => {
    // 15:45:20 at +0530 is 10:15:20 in UTC, the same minute as 10:15:50, so those three records
    // share a group. Within it the record without a weight comes first, then weights 1 and 2.
    const records = [
      at('15:45:20.000+0530', 'Pulse', 'sent', { sortWeight: 2 }),
      at('15:45:20.000+0530', 'Weight', 'sorted first', { sortWeight: 1 }),
      at('10:15:50.000Z', 'Pulse', 'not sent'),
      at('10:16:00.000Z', 'Pulse', 'a minute on'),
      at('10:16:00.000Z', 'Pulse', 'voided', { voided: true }),
    ]
    expect(grouped(records)).toEqual([['a minute on'], ['not sent', 'sorted first', 'sent']])
  })

  it('keep the answers and the grid of each encounter under its own date', () => {
    const grid = (time: string, left: unknown) =>
      at(time, 'Feet', null, { groupMembers: [anObservation('Left', left), anObservation('Right', 'Numb')] })
    // Fever and Cough share an encounter and make one entry; Fits, from another, stays apart. In
    // the grids a 0 must be written, while an empty text is left out.
    const records = [
      at('09:00Z', 'Signs', 'Fever'),
      at('11:00Z', 'Signs', 'Fits'),
      at('09:00Z', 'Signs', 'Cough'),
      grid('09:00Z', 0),
      grid('11:00Z', ''),
    ]
    expect(grouped(records)).toEqual([
      ['Fits', 'Numb'],
      ['Fever, Cough', '0, Numb'],
    ])
  })

  it('can keep the order in which the concepts came', () => {
    // Pulse is mentioned first, so both its values come before the temperature, from old to new:
    // 70, 80, then 37.
    const records = [at('11:00Z', 'Pulse', 80), at('09:00Z', 'Temperature', 37), at('10:00Z', 'Pulse', 70)]
    expect(grouped(records, GroupingFunctions.persistOrderOfConceptNames)).toEqual([[70], [80], [37]])
  })
})

describe('what was recorded on forms', () => {
  const container = (id: number, value: string, ...controls: object[]) => ({ id, label: { value }, controls })
  // The layout's name has no version, while the key it is stored under and the paths of the
  // records end in ".2".
  const layout: FormLayout = {
    name: 'St. Mary - Intake',
    controls: [
      container(1, 'Complaint', { id: 2 }, container(3, 'Table', { id: 4 })),
      container(5, 'Unused', { id: 6 }),
      { id: '7' },
    ],
  }
  const on = (path: string, name: string, value: unknown, form = 'St. Mary - Intake.2') =>
    at('09:00Z', name, value, { formFieldPath: `${form}/${path}` })
  const arranged = (...records: ObservationRecord[]) =>
    formHierarchy(displayEntries(records, DISPLAYS), new Map([['St. Mary - Intake.2', layout]])).map(outline)

  it('follows the form: every container, each instance by its number, every answer of a multi-select', () => {
    // Instances count from 0, so 7-2 is the third and 7-10 the eleventh; compared as text, 10
    // would come before 2. The pulse's path names container 1 but not the table, whose place has
    // to come from the layout.
    const entries = arranged(
      on('7-10', 'Note', 'eleventh'),
      on('7-2', 'Note', 'third'),
      on('1-1/2-0', 'Signs', 'Fits'),
      on('1-0/4-0', 'Pulse', 72),
      on('1-0/2-0', 'Signs', 'Fever'),
      on('1-0/2-0', 'Signs', 'Cough'),
    )
    // The container without records is left out, and the second instance of Complaint gets a
    // heading of its own.
    expect(entries).toEqual([
      {
        'St. Mary - Intake': [
          { Complaint: ['Fever, Cough', { Table: [72] }] },
          { Complaint: ['Fits'] },
          'third',
          'eleventh',
        ],
      },
    ])
  })

  it('is never hidden: not for a form that is not stored, nor for a control that is gone', () => {
    const note = at('09:00Z', 'Consultation Note', 'Rest')
    // What belongs to no form comes first. A form without a stored layout still gets its heading,
    // cut at the last dot, since a name can hold dots itself. The value of control 99, unknown to
    // the layout, follows the known ones.
    expect(
      arranged(on('1-0', 'Height', 150, 'Dr. Rai.1'), on('99-0', 'Weight', 50), note, on('7-0', 'Note', 'known')),
    ).toEqual(['Rest', { 'Dr. Rai': [150] }, { 'St. Mary - Intake': ['known', 50] }])
  })
})
