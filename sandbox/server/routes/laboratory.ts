import type { Hospital } from '../hospital/hospital'
import { labResults } from '../hospital/laboratory'
import type { Routes } from '../http/answers'

export const laboratoryRoutes = ({ population, visits }: Hospital): Routes => ({
  'GET /openmrs/ws/rest/v1/zanvikcore/labOrderResults': request => {
    const { patientUuid, visitUuids = '' } = request.req.query()
    return labResults(population.find(patientUuid ?? visits.find(visitUuids)?.patient?.uuid ?? ''))
  },
})
