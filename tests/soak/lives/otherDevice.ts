import type { EncounterTransaction } from '../../../app/common/records/encounter'
import { generateUuid } from '../../../app/common/util/uuid'
import type { SandboxServer } from '../../../sandbox/server'
import { conceptOf } from '../../../sandbox/server/hospital/cases/chart'
import { clock } from '../../../sandbox/server/hospital/dates'
import { noteOf, subjectOf } from '../facts'
import type { Change } from '../ledger'

/** Here they are only corrected: two answers that nobody has seen together both stand. */
export const COUNTED_ELSEWHERE = conceptOf('Iron Tablets')

/**
 * Another tablet with the doctor's login sends a consultation that it has begun without having heard of the one here. Answers
 * what it has recorded.
 */
export function consultElsewhere(server: SandboxServer, patientUuid: string, change: number): Change[] {
  const doctor = server.hospital.accounts.find(({ username }) => username === 'doctor')
  if (!doctor) throw new Error('The hospital has no doctor')
  const [encounterUuid, note] = [generateUuid(), noteOf(change)]
  const test = conceptOf('Urea')
  const consultation: EncounterTransaction = {
    encounterUuid,
    patientUuid,
    // A server takes nothing that is dated ahead of its clock.
    encounterDateTime: new Date(Math.min(Date.now(), Number(clock.now()))).toISOString(),
    observations: [{ concept: COUNTED_ELSEWHERE, value: change }],
    zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED', comments: note }],
    orders: [{ concept: test, commentToFulfiller: note }],
  }
  server.hospital.saveEncounter(consultation, doctor)
  return [
    { subject: subjectOf(encounterUuid, 'observation', COUNTED_ELSEWHERE.uuid), change },
    { subject: subjectOf(encounterUuid, 'diagnosis', 'Tired'), change },
    { subject: subjectOf(encounterUuid, 'test', test.uuid), change },
  ]
}
