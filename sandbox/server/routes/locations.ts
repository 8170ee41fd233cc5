import { locationByUuid, locations } from '../hospital/locations'
import { listed, type Routes, represented } from '../http/answers'

const V1 = '/openmrs/ws/rest/v1'

export const locationRoutes = (): Routes => ({
  [`GET ${V1}/location`]: request => {
    const tag = request.req.query('tags')
    return listed(request, tag ? locations.filter(({ tags }) => tags.includes(tag)) : locations)
  },
  [`GET ${V1}/location/:uuid`]: request => represented(request, locationByUuid(request.req.param('uuid') ?? '')),
  [`GET ${V1}/zanvikcore/visitLocation/:uuid`]: request => locationByUuid(locationByUuid(request.req.param('uuid') ?? '')?.visitLocation ?? ''),
})
