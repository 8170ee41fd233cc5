/*
 * Looks up drugs by name or by concept set, and fetches the regimen table of a patient. Both drug
 * lookups build a query for `find`, which adds the representation, checks the answer and unwraps
 * its results. The regimen has another address and shape, so it bypasses `find` and returns the
 * whole answer.
 */
import { hasList } from '../../page/http/answers'
import type { Http, RequestOptions } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'drugUrl' | 'zanvikRESTBaseURL'>
  readonly http: Pick<Http, 'get'>
}

export interface DrugRecord {
  readonly uuid: string
  readonly name: string
  readonly dosageForm?: { readonly display: string } | null
  /** `names` holds every name of the concept, synonyms included. */
  readonly concept?: { readonly names?: readonly { readonly name: string }[] } | null
}

const REPRESENTATION = 'custom:(uuid,strength,name,dosageForm,concept:(uuid,name,names:(name)))'

/** Always asks the server: a device has no list of drugs. */
export class DrugService {
  constructor(private readonly services: Services) {}

  search(drugName: string, conceptUuid?: string): Promise<readonly DrugRecord[]> {
    return this.find({ q: drugName, conceptUuid, s: 'ordered' })
  }

  /**
   * The set's name goes into `q`, where `search` puts the drug name; `s` tells the server which of
   * the two is meant. `searchTerm` narrows the members.
   */
  getSetMembersOfConcept(conceptSetFullySpecifiedName: string, searchTerm?: string): Promise<readonly DrugRecord[]> {
    return this.find({ q: conceptSetFullySpecifiedName, s: 'byConceptSet', searchTerm })
  }

  getRegimen<T = unknown>(patientUuid: string, patientProgramUuid?: string | null, drugs?: readonly string[] | null) {
    const { constants, http } = this.services
    const params = { patientUuid, patientProgramUuid, drugs }
    // This answer carries its list under `rows`, not `results`. `T` is the caller's claim about
    // the rest and is not checked here.
    return http.get<T>(`${constants.zanvikRESTBaseURL}/drugOGram/regimen`, { params, accepts: hasList('rows') })
  }

  private async find(query: RequestOptions['params']): Promise<readonly DrugRecord[]> {
    const { constants, http } = this.services
    // `firstPart` is true for a search by name and for a set with a search term. A set with no
    // term, or an empty one, gives false, so a caller listing all members is not treated like one
    // typing a search. The query is spread last and would override `v` if it had one.
    const { data } = await http.get<Results<DrugRecord>>(constants.drugUrl, {
      params: { v: REPRESENTATION, ...query },
      firstPart: query?.s === 'ordered' || Boolean(query?.searchTerm),
      accepts: hasList('results'),
    })
    return data.results
  }
}
