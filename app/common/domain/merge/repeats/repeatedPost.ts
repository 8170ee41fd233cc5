import type { EncounterTransaction, PostedParts } from '../../../records/encounter'
import { repeatedDiagnoses } from '../diagnoses'
import { repeatedTests, withdrawalOf } from '../testOrders'

type Posted = Pick<PostedParts, 'orders' | 'zanvikDiagnoses'>

/**
 * A browser whose connection breaks before the answer sends the post again by itself, and tells the page nothing. The
 * server refuses a second copy of a drug order, but stores diagnoses and tests twice. The second ones are taken back
 * here, as an edit that is still to be sent.
 * An encounter without such repeats is answered as it is.
 */
export function withoutRepeats(atServer: EncounterTransaction, posted: Posted): EncounterTransaction {
  const { orders = [], zanvikDiagnoses = [] } = atServer
  const [diagnoses, tests] = [
    repeatedDiagnoses(posted.zanvikDiagnoses, zanvikDiagnoses),
    repeatedTests(posted.orders, orders),
  ]
  if (diagnoses.length + tests.length === 0) return atServer
  return {
    ...atServer,
    zanvikDiagnoses: zanvikDiagnoses.map(each =>
      diagnoses.includes(each) ? { ...each, voided: true, diagnosisDateTime: null } : each,
    ),
    orders: orders.map(each => (tests.includes(each) ? { ...withdrawalOf(each), previousOrderUuid: each.uuid } : each)),
  }
}
