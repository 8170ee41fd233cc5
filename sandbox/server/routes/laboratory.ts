/*
 * Answers with the laboratory results of one patient, named directly or through a visit.
 */
import type { Hospital } from '../hospital/hospital'
import { labResults } from '../hospital/laboratory'
import type { Routes } from '../http/answers'
import { core } from '../http/paths'

export const laboratoryRoutes = ({ population, visits }: Hospital): Routes => ({
  [`GET ${core}/labOrderResults`]: request => {
    // patientUuid wins; visitUuids is looked up as a single uuid.
    const { patientUuid, visitUuids = '' } = request.req.query()
    return labResults(population.find(patientUuid ?? visits.find(visitUuids)?.patient?.uuid ?? ''))
  },
})
