/*
 * Lists locations, optionally only those with a tag, and resolves one location or the visit
 * location it belongs to.
 */
import { locationByUuid, locations } from '../hospital/locations'
import { listed, type Routes, represented } from '../http/answers'
import { core, V1 } from '../http/paths'

export const locationRoutes = (): Routes => ({
  [`GET ${V1}/location`]: request => {
    const tag = request.req.query('tags')
    return listed(request, tag ? locations.filter(({ tags }) => tags.includes(tag)) : locations)
  },
  [`GET ${V1}/location/:uuid`]: request => represented(request, locationByUuid(request.req.param('uuid') ?? '')),
  // Two lookups: the inner finds the location, the outer the one its visitLocation names.
  [`GET ${core}/visitLocation/:uuid`]: request =>
    locationByUuid(locationByUuid(request.req.param('uuid') ?? '')?.visitLocation ?? ''),
})
