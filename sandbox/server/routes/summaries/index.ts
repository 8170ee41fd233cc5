/*
 * Gathers the dashboard's summary routes and passes each request to the function that works out
 * its answer. The list of filled-in forms is made here: filledForms takes the observations of the
 * encounters in scope and keeps those with the wanted concept names.
 */
import { conceptByUuid, conceptNamed } from '../../hospital/dictionary'
import type { Hospital } from '../../hospital/hospital'
import { encountersIn, observationsOf } from '../../hospital/records/recordSearch'
import type { Request, Routes } from '../../http/answers'
import { core, V1 } from '../../http/paths'
import { diseaseSummary } from './diseaseSummary'
import { fulfilledOrders } from './fulfilledOrders'
import { regimen } from './regimen'

/** The top observations of the templates that were filled in. */
function filledForms(hospital: Hospital, request: Request) {
  const { patient, numberOfVisits } = request.req.query()
  const templates = conceptNamed('All Observation Templates').setMembers?.map(({ name }) => name.name)
  // Names in the request replace the list of templates; they are not added to it.
  const names = request.req.queries('conceptNames') ?? templates
  // The filter sees what observationsOf returns for these encounters. The concept's names are
  // looked up in the dictionary by uuid, because the answer needs more than the one name on the
  // observation.
  return observationsOf(encountersIn(hospital, { patientUuid: patient, numberOfVisits: Number(numberOfVisits) }), [])
    .filter(({ concept }) => names?.includes(String(concept.name)))
    .map(({ uuid, encounterUuid, observationDateTime, concept }) => ({
      uuid,
      encounterUuid,
      obsDatetime: observationDateTime,
      concept: { uuid: concept.uuid, displayString: concept.name, names: conceptByUuid(concept.uuid)?.names },
    }))
}

/** What the server works out from a patient's encounters for the dashboard. */
export const summaryRoutes = (hospital: Hospital): Routes => ({
  [`GET ${core}/diseaseSummaryData`]: request => diseaseSummary(hospital, request),
  // Without drugs in the request the list is empty, which regimen takes as no restriction.
  [`GET ${core}/drugOGram/regimen`]: request =>
    regimen(hospital, request.req.query('patientUuid') ?? '', request.req.queries('drugs') ?? []),
  [`GET ${core}/orders`]: request => fulfilledOrders(hospital, request),
  // Any other kind of search gives undefined instead of an empty list.
  [`GET ${V1}/obs`]: request =>
    request.req.query('s') === 'byPatientUuid' ? { results: filledForms(hospital, request) } : undefined,
})
