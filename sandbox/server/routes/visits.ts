/*
 * Serves the visits of a patient as a list, and a single visit by its uuid.
 */
import type { Hospital } from '../hospital/hospital'
import { listed, type Routes, represented } from '../http/answers'

const V1 = '/openmrs/ws/rest/v1'

export const visitRoutes = ({ visits }: Hospital): Routes => ({
  [`GET ${V1}/visit`]: request => {
    const { patient = '', includeInactive } = request.req.query()
    // Just the exact text "false" hides visits that have ended; a missing parameter shows them
    // too.
    return listed(
      request,
      visits.of(patient).filter(({ stopDatetime }) => includeInactive !== 'false' || !stopDatetime),
    )
  },
  [`GET ${V1}/visit/:uuid`]: request => represented(request, visits.find(request.req.param('uuid') ?? '')),
})
