/*
 * Answers laboratory results for a patient, for the patient's first few visits, or for named
 * visits. Lines are not tied to a visit by uuid but matched by the time at which the sample was
 * taken.
 */
import type { VisitRecord } from '../../../../app/common/records/encounter'
import type { Hospital } from '../../hospital/hospital'
import { type LabLine, labLinesOf, labResults } from '../../hospital/ordering/laboratory'
import type { Routes } from '../../http/answers'
import { core } from '../../http/paths'

/**
 * Both ends of a visit are included. A visit that has not stopped takes in whatever was taken
 * since its start.
 */
const isIn = ({ accessionDateTime: taken }: LabLine, { startDatetime = '', stopDatetime }: VisitRecord) =>
  startDatetime <= taken && (!stopDatetime || taken <= stopDatetime)

export const laboratoryRoutes = (hospital: Hospital): Routes => ({
  [`GET ${core}/labOrderResults`]: request => {
    const { patientUuid, numberOfVisits } = request.req.query()
    if (patientUuid && !numberOfVisits) return labResults(labLinesOf(hospital, patientUuid))
    const visits = patientUuid
      ? hospital.visits.of(patientUuid).slice(0, Number(numberOfVisits))
      : (request.req.queries('visitUuids') ?? []).flatMap(uuid => hospital.visits.find(uuid) ?? [])
    // Lines are read for the patient of the first visit, so the named visits have to belong to one
    // patient.
    const lines = labLinesOf(hospital, visits[0]?.patient?.uuid ?? '')
    return labResults(lines.filter(line => visits.some(visit => isIn(line, visit))))
  },
})
