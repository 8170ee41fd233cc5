/*
 * Lists a patient's test orders that still stand, together with the observations made for them.
 * The orders come from the encounters in scope and pass filters by type, uuid and concept name,
 * while the observations come from the patient's whole record. The two are joined by the order's
 * uuid.
 */
import type { TestOrderRecord } from '../../../../app/common/records/encounter'
import { conceptNamed } from '../../hospital/dictionary'
import type { Hospital } from '../../hospital/hospital'
import { encountersIn, observationsOf } from '../../hospital/records/recordSearch'
import { uuidOf } from '../../hospital/seed'
import type { Request } from '../../http/answers'

/**
 * The first set that holds the concept decides, so Radiology goes before Ultrasound, and a concept
 * in neither counts as "Lab Order".
 */
function typeOf({ concept }: TestOrderRecord): string {
  const holds = (set: string) => conceptNamed(set).setMembers?.some(({ uuid }) => uuid === concept.uuid)
  return uuidOf('order type', `${['Radiology', 'Ultrasound'].find(holds) ?? 'Lab'} Order`)
}

/** The standing test orders that a request asks for, each with the observations that name it. */
export function fulfilledOrders(hospital: Hospital, request: Request) {
  const { patientUuid = '', visitUuid, numberOfVisits, orderTypeUuid, orderUuid } = request.req.query()
  const [names, ignored] = [request.req.queries('concept'), request.req.queries('obsIgnoreList')]
  // Taken from every encounter of the patient, so a result recorded outside the requested visits
  // still reaches its order.
  const findings = observationsOf(hospital.encounters.of(patientUuid), []).filter(
    ({ concept }) => !ignored?.includes(String(concept.name)),
  )
  const scope = { patientUuid, visitUuids: visitUuid ? [visitUuid] : [], numberOfVisits: Number(numberOfVisits) }
  // A filter whose parameter is missing lets everything through; those given must all match.
  return encountersIn(hospital, scope).flatMap(({ orders = [], providers, encounterDateTime }) =>
    orders
      .filter(({ voided, dateStopped, action }) => !voided && !dateStopped && action !== 'DISCONTINUE')
      .filter(order => (!orderTypeUuid || typeOf(order) === orderTypeUuid) && (!orderUuid || order.uuid === orderUuid))
      .filter(({ concept }) => !names || names.includes(String(concept.name)))
      .map(({ uuid, concept, orderNumber }) => {
        // Ignored observations are already gone, so an order whose findings are all on the ignore
        // list reports hasObservations as false.
        const zanvikObservations = findings.filter(finding => finding.orderUuid === uuid)
        const ordered = {
          orderUuid: uuid,
          concept,
          orderNumber,
          orderDate: encounterDateTime,
          provider: providers?.[0]?.name,
        }
        return { ...ordered, hasObservations: zanvikObservations.length > 0, zanvikObservations }
      }),
  )
}
