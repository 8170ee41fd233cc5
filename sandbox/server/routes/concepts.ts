import { conceptByUuid, concepts, findConcept } from '../hospital/dictionary'
import { listed, type Routes, represented } from '../http/answers'
import { V1 } from '../http/paths'

export const conceptRoutes = (): Routes => ({
  [`GET ${V1}/concept`]: request => {
    const { s, name = '', q, code } = request.req.query()
    if (s === 'byFullySpecifiedName')
      return listed(
        request,
        [findConcept(name)].filter(concept => concept !== undefined),
      )
    if (code)
      return listed(
        request,
        concepts.filter(({ mappings }) => (mappings as { code: string }[]).some(mapping => mapping.code === code)),
      )
    return listed(
      request,
      concepts.filter(concept => concept.name.name.toLowerCase().includes((q ?? '').toLowerCase())).slice(0, 50),
    )
  },
  [`GET ${V1}/concept/:uuid`]: request => represented(request, conceptByUuid(request.req.param('uuid') ?? '')),
})
