import { diagnosisMeaning } from '../../../domain/encounterLists'
import type { EncounterTransaction } from '../../../records/encounter'
import type { SentParts } from '../../queue/pushEvent'

/**
 * A browser whose connection breaks before the answer sends the post again by itself, and tells the page nothing. The
 * server refuses a second copy with orders in it, but stores its diagnoses twice. These are voided here, as an edit
 * that is still to be sent.
 * An encounter without such repeats is answered as it is.
 */
export function withoutRepeats(atServer: EncounterTransaction, sent: SentParts): EncounterTransaction {
  const diagnoses = atServer.zanvikDiagnoses ?? []
  const made = (sent.zanvikDiagnoses ?? [])
    .filter(({ existingObs, voided }) => !existingObs && !voided)
    .map(diagnosisMeaning)
  const repeats = made.flatMap(meaning =>
    diagnoses.filter(each => !each.voided && diagnosisMeaning(each) === meaning).slice(1),
  )
  if (repeats.length === 0) return atServer
  return {
    ...atServer,
    zanvikDiagnoses: diagnoses.map(each =>
      repeats.includes(each) ? { ...each, voided: true, diagnosisDateTime: null } : each,
    ),
  }
}
