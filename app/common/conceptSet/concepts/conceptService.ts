/*
 * Turns what the server knows, or what a concept already carries, into a list of mapped answers
 * for a coded question. The server path sends the search term and the question's name, maps the
 * concept or the drug of each record, and refuses a reply that has no list of results. The other
 * path maps the given answers without a request. Both end in the same filter for duplicates.
 */
import { type Concept, ConceptMapper, type ServerConcept } from '../../domain/conceptMapper'
import { type Http, HttpFailure } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'zanvikConceptAnswerUrl'>
  readonly http: Pick<Http, 'get'>
}

interface AnswerRecord {
  readonly concept?: ServerConcept | null
  readonly drug: Concept
}

const NAME = '(display,uuid,name,conceptNameType)'
const REPRESENTATION = `custom:(concept:(uuid,name:${NAME},names:${NAME}),drug:(uuid,name,display))`

const mapper = new ConceptMapper()

function eachOnce(answers: readonly Concept[]): Concept[] {
  const seen = new Set<string>()
  // `add` returns the set, which is truthy, so an answer passes at its first sighting and keeps
  // its place; for the uuids a, b, a the result is a, b.
  return answers.filter(({ uuid }) => !seen.has(uuid) && seen.add(uuid))
}

/** Finds the answers of a coded question. */
export class ConceptService {
  constructor(private readonly services: Services) {}

  /** Asks the server, also on a device. An answer may be a drug. */
  async getAnswersForConceptName(request: { term?: string; answersConceptName?: string }): Promise<Concept[]> {
    const url = this.services.constants.zanvikConceptAnswerUrl
    const params = { q: request.term, question: request.answersConceptName, v: REPRESENTATION, s: 'byQuestion' }
    const { data, status } = await this.services.http.get<Results<AnswerRecord> | null>(url, { params })
    // A reply can succeed and still hold no list, so its status goes into the failure instead of
    // an empty answer.
    if (!Array.isArray(data?.results)) throw new HttpFailure(status, data, url)
    return eachOnce(data.results.map(({ concept, drug }: AnswerRecord) => mapper.map(concept ?? drug)))
  }

  async getAnswers({ answers = [] }: Pick<Concept, 'answers'>): Promise<Concept[]> {
    return eachOnce(answers.map(answer => mapper.map(answer)))
  }
}
