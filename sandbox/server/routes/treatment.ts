/*
 * Serves a patient's drug orders in several selections and lets one be voided. Reading goes from
 * encountersIn through withVisit, which drops voided and discontinuing orders and adds the start
 * of the visit; the routes then differ in scope and in whether they filter by isActive. Deleting
 * marks the stored order as voided, so later reads leave it out.
 */
import type { DrugOrderRecord, EncounterTransaction } from '../../../app/common/records/encounter'
import { momentOf } from '../hospital/dates'
import type { Hospital } from '../hospital/hospital'
import { encountersIn } from '../hospital/recordSearch'
import type { Request, Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

const orders = `${core}/drugOrders`

/**
 * An order without an end is active until it is stopped. The start is not looked at, so an order
 * that begins tomorrow counts as well.
 */
const isActive = ({ effectiveStopDate, dateStopped }: DrugOrderRecord) =>
  !dateStopped && (!effectiveStopDate || Number(momentOf(effectiveStopDate)) > Date.now())

export const treatmentRoutes = (hospital: Hospital): Routes => {
  // Each order is copied before the visit is added, so the stored record stays as it was.
  const withVisit = ({ drugOrders = [], visitUuid }: EncounterTransaction): DrugOrderRecord[] => {
    const startDateTime = hospital.visits.find(visitUuid ?? '')?.startDatetime
    return drugOrders
      .filter(({ voided, action }) => !voided && action !== 'DISCONTINUE')
      .map(order => ({ ...order, visit: { startDateTime } }))
  }
  /** The orders that a request asks for: of its visits, or of the patient's latest ones. */
  const asked = (request: Request) => {
    const { patientUuid, numberOfVisits } = request.req.query()
    return encountersIn(hospital, {
      patientUuid,
      visitUuids: request.req.queries('visitUuids'),
      numberOfVisits: Number(numberOfVisits),
    }).flatMap(withVisit)
  }
  // Gives no visits and no number, unlike asked, which passes on both.
  const ofPatient = (request: Request) =>
    encountersIn(hospital, { patientUuid: request.req.query('patientUuid') }).flatMap(withVisit)
  return {
    [`GET ${orders}`]: asked,
    [`GET ${orders}/active`]: request => ofPatient(request).filter(isActive),
    [`GET ${orders}/prescribedAndActive`]: request => {
      const visitDrugOrders = asked(request)
      const others = request.req.query('getOtherActive') === 'true' ? ofPatient(request).filter(isActive) : []
      // Orders already listed for the visits are taken out by uuid, so none appears in both lists.
      return {
        visitDrugOrders,
        'Other Active DrugOrders': others.filter(order => !visitDrugOrders.some(({ uuid }) => uuid === order.uuid)),
      }
    },
    [`GET ${orders}/drugOrderDetails`]: request => {
      const active = request.req.query('isActive')
      // Without the parameter all orders come back; "true" gives the active ones, and any other
      // value those that are not.
      return ofPatient(request).filter(order => active === undefined || isActive(order) === (active === 'true'))
    },
    [`DELETE ${V1}/order/:uuid`]: request => {
      const isMeant = ({ uuid }: DrugOrderRecord) => uuid === request.req.param('uuid')
      // The first function picks the encounter that holds the order, the second builds its
      // replacement. The other orders in it are carried over unchanged.
      const voided = hospital.amend(
        ({ drugOrders = [] }) => drugOrders.some(isMeant),
        encounter => ({
          ...encounter,
          drugOrders: encounter.drugOrders?.map(order => (isMeant(order) ? { ...order, voided: true } : order)),
        }),
      )
      // Success has no body. If amend reports nothing changed, the result is undefined.
      return voided ? request.body(null, 204) : undefined
    },
  }
}
