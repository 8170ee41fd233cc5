/*
 * Asks the server for concepts, computed values and the observation templates mapped to a program,
 * each with a request of its own. Concept queries alone can be answered from a store that lives as
 * long as the service, and the caller chooses that for each call.
 */
import { hasList } from '../../page/http/answers'
import type { QueryValue } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { ConceptRecord } from '../../records/metadata'
import type { ComputedValues, ConceptDomainService, ConceptQuery } from '../domainServices'
import { RememberedAnswers } from '../rememberedAnswers'
import { typeMapping } from './entityMapping'
import type { ServerServices } from './serverServices'

interface Services extends ServerServices {
  readonly $zanvikTranslate: { use(): string }
}

export class ConceptSetService implements ConceptDomainService {
  private readonly remembered: RememberedAnswers

  constructor(private readonly services: Services) {
    this.remembered = new RememberedAnswers(services)
  }

  /** Leaves the language in force in the caller's query. */
  getConcept(query: ConceptQuery, cache = false) {
    query.locale ??= this.services.$zanvikTranslate.use()
    // The remembered answers are kept by address and parameters, so the locale has to be in the
    // query by now. The same concept asked for in another language is then a separate request, not
    // the answer in the former one.
    const source = cache ? this.remembered : this.services.http
    return source.get<Results<ConceptRecord>>(this.services.constants.conceptSearchByFullNameUrl, {
      params: query as Readonly<Record<string, QueryValue>>,
      accepts: hasList('results'),
    })
  }

  /**
   * Posted each time and never remembered, since the answer depends on the data sent.
   */
  getComputedValue(data: ComputedValues) {
    const { constants, http } = this.services
    const headers = { Accept: 'application/json', 'Content-Type': 'application/json' }
    return http.post<ComputedValues>(constants.encounterModifierUrl, data, { headers })
  }

  getObsTemplatesForProgram(programUuid: string) {
    return typeMapping(this.services, { entityUuid: programUuid, mappingType: 'program_obstemplate' })
  }
}
