import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { ConceptDomainService, ConceptQuery } from '../domainServices'
import { emptyResults } from '../fixedAnswers'
import { storedConcept } from './storedConcepts'

interface Services extends StoreChoice {
  readonly $zanvikTranslate: { use(): string }
}

export class ConceptSetService implements ConceptDomainService {
  constructor(private readonly services: Services) {}

  /** Leaves the language in force in the caller's query. */
  async getConcept(query: ConceptQuery) {
    query.locale ??= this.services.$zanvikTranslate.use()
    return (await storedConcept(storeOf(this.services), query.name)) ?? emptyResults()
  }

  getObsTemplatesForProgram = emptyResults
}
