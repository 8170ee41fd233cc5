/*
 * Searches the concept dictionary and resolves single concepts. One address serves three kinds of
 * search, tried in a fixed order: exact name, then code, then part of a name.
 */
import type { ConceptRecord } from '../../../app/common/records/metadata'
import { CODES, conceptByUuid, concepts, conceptsCoded, findConcept } from '../hospital/dictionary'
import { uuidOf } from '../hospital/seed'
import { listed, Refusal, type Routes, represented } from '../http/answers'
import { V1 } from '../http/paths'

export const conceptRoutes = (): Routes => ({
  [`GET ${V1}/concept`]: request => {
    const { s, name = '', q, code } = request.req.query()
    if (s === 'byFullySpecifiedName')
      return listed(
        request,
        concepts.filter(concept => concept.name.name.toLowerCase() === name.toLowerCase()),
      )
    if (code) return listed(request, conceptsCoded(code))
    // Without q the search text is empty, which every name contains, so all concepts are listed.
    return listed(
      request,
      concepts.filter(concept => concept.name.name.toLowerCase().includes((q ?? '').toLowerCase())),
    )
  },
  [`GET ${V1}/conceptsource`]: request => listed(request, [{ uuid: uuidOf('concept source', CODES), name: CODES }]),
  [`GET ${V1}/zanvikconceptanswer`]: request => {
    const { s, question = '', q = '' } = request.req.query()
    if (s !== 'byQuestion' || !question) throw new Refusal(400, 'Answers are searched by their question')
    // An answer matches if any of its names contains the text, not just its main one. Spaces
    // around the text and its case don't matter.
    const isMeant = ({ names }: ConceptRecord) =>
      (names as { name: string }[]).some(({ name }) => name.toLowerCase().includes(q.trim().toLowerCase()))
    // An unknown question, or one without answers, gives an empty list and no error.
    const answers = (findConcept(question)?.answers ?? []) as ConceptRecord[]
    return listed(
      request,
      answers.filter(isMeant).map(concept => ({ concept, drug: null })),
    )
  },
  [`GET ${V1}/concept/:uuid`]: request => represented(request, conceptByUuid(request.req.param('uuid') ?? '')),
})
