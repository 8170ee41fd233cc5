import type { DiagnosisRecord, EncounterTransaction, SentParts, TestOrderRecord } from '../../records/encounter'
import { diagnosisMeaning, isSameTestOrder, isStanding, isStandingOrderOf, withdrawalOf } from '../encounterLists'

type Said = Pick<SentParts, 'orders' | 'zanvikDiagnoses'>

function repeatedDiagnoses(diagnoses: readonly DiagnosisRecord[], sent: Said): readonly DiagnosisRecord[] {
  const made = sent.zanvikDiagnoses?.filter(({ existingObs, voided }) => !existingObs && !voided) ?? []
  return made
    .map(diagnosisMeaning)
    .flatMap(meaning => diagnoses.filter(each => !each.voided && diagnosisMeaning(each) === meaning).slice(1))
}

/** The test stands as the post has asked for it, whoever else has ordered it too. */
function repeatedTests(orders: readonly TestOrderRecord[], sent: Said): readonly TestOrderRecord[] {
  return (sent.orders?.filter(isStanding) ?? []).flatMap(asked => {
    const standing = orders.filter(isStandingOrderOf(asked))
    const own = standing.findLast(each => isSameTestOrder(each, asked)) ?? standing.at(-1)
    return standing.filter(each => each !== own)
  })
}

/**
 * A browser whose connection breaks before the answer sends the post again by itself, and tells the page nothing. The
 * server refuses a second copy of a drug order, but stores diagnoses and tests twice. The second ones are taken back
 * here, as an edit that is still to be sent.
 * An encounter without such repeats is answered as it is.
 */
export function withoutRepeats(atServer: EncounterTransaction, sent: Said): EncounterTransaction {
  const { orders = [], zanvikDiagnoses = [] } = atServer
  const [diagnoses, tests] = [repeatedDiagnoses(zanvikDiagnoses, sent), repeatedTests(orders, sent)]
  if (diagnoses.length + tests.length === 0) return atServer
  return {
    ...atServer,
    zanvikDiagnoses: zanvikDiagnoses.map(each =>
      diagnoses.includes(each) ? { ...each, voided: true, diagnosisDateTime: null } : each,
    ),
    orders: orders.map(each => (tests.includes(each) ? { ...withdrawalOf(each), previousOrderUuid: each.uuid } : each)),
  }
}
