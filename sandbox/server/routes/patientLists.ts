/*
 * Answers named queries with lines about patients in the hospital. The name in q picks a function
 * that turns current visits into lines, and the list of admitted patients extends the plain line
 * with the bed.
 */
import type { VisitRecord } from '../../../app/common/records/encounter'
import type { Hospital } from '../hospital/hospital'
import { admissionStatus } from '../hospital/records/admissionStatus'
import type { Routes } from '../http/answers'
import { core } from '../http/paths'

/** The queries that the hospital has stored under a name. Each lists patients whose visit is open. */
export function patientListRoutes({ beds, encounters, patients, visits }: Hospital): Routes {
  const isAdmitted = (visit: VisitRecord) => admissionStatus(visit, encounters) === 'Admitted'
  // One line stands for one visit. The admission flag is sent as the text 'true' or 'false', not
  // as a boolean.
  const lineOf = (visit: VisitRecord) => {
    const patient = patients.find(visit.patient?.uuid ?? '')
    return {
      identifier: patient?.identifiers?.[0]?.identifier ?? null,
      name: patient?.person.display,
      uuid: patient?.uuid,
      activeVisitUuid: visit.uuid,
      hasBeenAdmitted: String(isAdmitted(visit)),
    }
  }
  // Beds are kept by visit, not by patient; without one, ward and bed are null.
  const inBed = (visit: VisitRecord) => ({
    ...lineOf(visit),
    Ward: beds.get(visit.uuid)?.ward ?? null,
    Bed: beds.get(visit.uuid)?.bedNumber ?? null,
    Since: visit.startDatetime?.slice(0, 10),
  })
  // The entries are functions, so the visits are read anew at each request. An unknown name gives
  // an empty list.
  const queries = new Map<unknown, () => readonly object[]>([
    ['emrapi.sqlSearch.activePatients', () => visits.current().map(lineOf)],
    ['emrapi.sqlSearch.admittedPatients', () => visits.current().filter(isAdmitted).map(inBed)],
  ])
  return { [`GET ${core}/sql`]: request => queries.get(request.req.query('q'))?.() ?? [] }
}
