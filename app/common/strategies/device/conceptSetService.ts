/*
 * Looks concepts up in the local store, by uuid first and then by name, and gives an empty result
 * when neither finds one. Computed values come back just as they were handed in.
 */
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { ComputedValues, ConceptDomainService, ConceptQuery } from '../domainServices'
import { emptyResults } from '../fixedAnswers'
import { storedConcept } from './storedConcepts'

interface Services extends StoreChoice {
  readonly $zanvikTranslate: { use(): string }
}

export class ConceptSetService implements ConceptDomainService {
  constructor(private readonly services: Services) {}

  /** Leaves the language in force in the caller's query. */
  async getConcept(query: ConceptQuery, _cache?: boolean, uuid?: string) {
    query.locale ??= this.services.$zanvikTranslate.use()
    const store = storeOf(this.services)
    // Without a uuid the first lookup is skipped.
    return (uuid && (await store.getConcept(uuid))) || (await storedConcept(store, query.name)) || emptyResults()
  }

  getComputedValue = async (data: ComputedValues) => ({ data })
  getObsTemplatesForProgram = emptyResults
}
