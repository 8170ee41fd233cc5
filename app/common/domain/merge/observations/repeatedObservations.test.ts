// @vitest-environment node
import { expect, it } from 'vitest'
import { anObservation } from '../../../records/testRecords'
import { RepeatedObservations } from './repeatedObservations'

it('takes a value back at every try until the server has the encounter: the first may still be on its way', () => {
  const tries = new RepeatedObservations()
  const pulse = anObservation('Pulse', 72)
  const cleared = [{ ...pulse, voided: true }]
  const posted = [[pulse], cleared, cleared].map(observations => tries.toPost(observations, undefined))
  expect(posted).toEqual([[pulse], cleared, cleared])
})
