/*
 * Answers questions about patients' drug orders, which are kept inside encounters and not in a
 * store of their own. Each reading route picks encounters, flattens them through withVisit into
 * orders that carry their visit's start and their attributes, and then filters these. Deleting an
 * order rewrites the encounter that holds it.
 */
import type { DrugOrderRecord, EncounterTransaction, ObservationRecord } from '../../../../app/common/records/encounter'
import { clock } from '../../hospital/dates'
import type { Hospital } from '../../hospital/hospital'
import { conceptUuidOf, isInSet } from '../../hospital/ordering/pharmacy'
import { encountersIn, observationsOf } from '../../hospital/records/recordSearch'
import type { Request, Routes } from '../../http/answers'
import { core, V1 } from '../../http/paths'

const orders = `${core}/drugOrders`

/**
 * A stop date overrides the planned end, and an order with neither never ends. With dateStopped
 * 1000, effectiveStopDate 5000 and the clock at 3000, 1000 > 3000 is false, so the order is not
 * active.
 */
const isActive = ({ effectiveStopDate, dateStopped }: DrugOrderRecord) =>
  Number(dateStopped ?? effectiveStopDate ?? Number.POSITIVE_INFINITY) > Number(clock.now())

/** They are observations that name their order, made in any encounter. */
const attributesOf = (order: DrugOrderRecord, notes: readonly ObservationRecord[]) =>
  notes
    .filter(({ orderUuid }) => orderUuid === order.uuid)
    .map(({ concept, value, uuid, encounterUuid }) => ({
      name: concept.name,
      value: String(value),
      obsUuid: uuid,
      encounterUuid,
    }))

export const treatmentRoutes = (hospital: Hospital): Routes => {
  // Voided orders and those that merely discontinue another are left out here, so no route that
  // reads orders shows them.
  const withVisit = ({ drugOrders = [], patientUuid, visitUuid }: EncounterTransaction): DrugOrderRecord[] => {
    const startDateTime = hospital.visits.find(visitUuid ?? '')?.startDatetime
    // The patient's observations are searched once per encounter, and not at all for an encounter
    // without orders.
    const notes = drugOrders.length ? observationsOf(hospital.encounters.of(patientUuid), ['Dispensed']) : []
    return drugOrders
      .filter(({ voided, action }) => !voided && action !== 'DISCONTINUE')
      .map(order => ({ ...order, visit: { startDateTime }, orderAttributes: attributesOf(order, notes) }))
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
  const ofPatient = (request: Request) =>
    encountersIn(hospital, { patientUuid: request.req.query('patientUuid') }).flatMap(withVisit)
  return {
    [`GET ${orders}`]: asked,
    [`GET ${orders}/active`]: request => ofPatient(request).filter(isActive),
    [`GET ${orders}/prescribedAndActive`]: request => {
      const visitDrugOrders = asked(request)
      // Other active orders are gathered only on request. The filter below drops those already
      // listed: with visit orders a and b, and active orders b and c, only c is left.
      const others = request.req.query('getOtherActive') === 'true' ? ofPatient(request).filter(isActive) : []
      return {
        visitDrugOrders,
        'Other Active DrugOrders': others.filter(order => !visitDrugOrders.some(({ uuid }) => uuid === order.uuid)),
      }
    },
    [`GET ${orders}/drugOrderDetails`]: request => {
      // A missing isActive keeps all orders, 'true' keeps the active ones, and any other text
      // keeps the inactive ones.
      const { isActive: active, includeConceptSet, excludeConceptSet } = request.req.query()
      return ofPatient(request)
        .filter(order => active === undefined || isActive(order) === (active === 'true'))
        .filter(order => !includeConceptSet || isInSet(includeConceptSet, conceptUuidOf(order)))
        .filter(order => !excludeConceptSet || !isInSet(excludeConceptSet, conceptUuidOf(order)))
    },
    [`DELETE ${V1}/order/:uuid`]: request => {
      const isMeant = ({ uuid }: DrugOrderRecord) => uuid === request.req.param('uuid')
      // The order is marked and stays in its encounter, where withVisit then passes over it. If no
      // encounter was amended, the route returns undefined in place of the 204.
      const voided = hospital.amend(
        ({ drugOrders = [] }) => drugOrders.some(isMeant),
        encounter => ({
          ...encounter,
          drugOrders: encounter.drugOrders?.map(order => (isMeant(order) ? { ...order, voided: true } : order)),
        }),
      )
      return voided ? request.body(null, 204) : undefined
    },
  }
}
