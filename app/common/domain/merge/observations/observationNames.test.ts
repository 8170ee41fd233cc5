// @vitest-environment node
import { expect, it } from 'vitest'
import { anObservation } from '../../../records/testRecords'
import { generateUuid } from '../../../util/uuid'
import { ObservationNames } from './observationNames'

it('takes back what only an earlier try of a save had, and nothing that was recorded before', () => {
  const names = new ObservationNames(generateUuid)
  const recorded = anObservation('Height', 160)
  const entered = { ...anObservation('Pulse', 72), uuid: undefined }
  const [, pulse] = names.give([recorded, entered])
  expect(names.give([])).toEqual([expect.objectContaining({ uuid: pulse?.uuid, voided: true })])
})

it('gives a value the same name at each try, whatever was cleared before it', () => {
  const names = new ObservationNames(generateUuid)
  const entered = { ...anObservation('Pulse', null), uuid: undefined }
  const pulse = (value: number, voided = false) => ({ ...entered, value, voided })
  const [, first] = names.give([pulse(60, true), pulse(72)])
  expect(names.give([pulse(80)])).toEqual([expect.objectContaining({ uuid: first?.uuid, value: 80, voided: false })])
})
