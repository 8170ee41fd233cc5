// @vitest-environment node
import { expect, it } from 'vitest'
import type { ObservationRecord } from '../records/encounter'
import { type FilteredObservation, ObservationFilter } from './observationFilter'

const fresh = (name: string, value?: unknown, ...groupMembers: ObservationRecord[]): ObservationRecord => ({
  concept: { uuid: name, name },
  value,
  groupMembers,
})
const saved = (...given: Parameters<typeof fresh>) => ({ ...fresh(...given), uuid: given[0] })
const voided = (observation: ObservationRecord) => ({ ...observation, voided: true })

/** Names, with a minus where voided and the members in brackets. */
const outline = (observations: readonly FilteredObservation[]): string =>
  observations
    .map(({ concept, voided, groupMembers: members }) => {
      return `${voided ? '-' : ''}${concept.name}${members.length ? `[${outline(members)}]` : ''}`
    })
    .join(' ')

it.each<[string, (ObservationRecord | undefined)[], string]>([
  ['drops what is absent, or new and empty', [undefined, fresh('a', ' \n'), fresh('b', null), fresh('c')], ''],
  ['takes 0 and false for values', [fresh('a', 0), fresh('b', false), saved('c', 0), saved('d', false)], 'a b c d'],
  ['drops what is new and removed', [voided(fresh('a', 1)), voided(fresh('g', null, fresh('b', 1)))], ''],
  ['voids what was saved and cleared', [saved('a', ''), saved('b', null), saved('c')], '-a -b -c'],
  [
    'keeps a new group for a value deep in it',
    [fresh('g', null, fresh('h', null, fresh('a', 1)), fresh('b'))],
    'g[h[a]]',
  ],
  ['drops a new group around a cleared member', [fresh('g', null, saved('a'))], ''],
  ['keeps a group with one member left', [saved('g', null, saved('a', 1), voided(saved('b', 1)))], 'g[a -b]'],
  [
    'voids a group with none left',
    [saved('g', null, saved('a'), saved('b')), saved('h', null, fresh('c'))],
    '-g[-a -b] -h',
  ],
  ['voids all below a removed group', [voided(saved('g', null, saved('h', null, fresh('a', 1))))], '-g[-h[-a]]'],
])('the filter %s, and changes nothing that it is given', (_, observations, expected) => {
  const before = structuredClone(observations)
  expect(outline(new ObservationFilter().filter(observations))).toBe(expected)
  expect(observations).toStrictEqual(before)
})

it('sends a text to the letter, but none that was overwritten with blanks', () => {
  const texts = new ObservationFilter().filter([saved('a', ' Rest\n'), saved('b', ' \n')])
  expect(texts.map(({ value, voided }) => [value, voided])).toEqual([
    [' Rest\n', false],
    [undefined, true],
  ])
})

it('asks what is being edited for its record', () => {
  const node = { showComment: true, toRecord: () => ({ ...saved('a', 1), comment: 'At rest' }) }
  expect(new ObservationFilter().filter([node])).toStrictEqual([{ ...node.toRecord(), voided: false }])
})
