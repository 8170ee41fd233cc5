/*
 * Supplies the choices for a patient's disposition and the dispositions already recorded. The two
 * concept lookups share `concept`, which goes through `RememberedAnswers` and sets a limit on
 * waiting. Recorded dispositions are asked for directly over `http`, without that limit, because
 * they change as staff work.
 */
import { hasList, isList } from '../../page/http/answers'
import type { Http } from '../../page/http/http'
import type { NamedRecord, Results } from '../../records/common'
import type { ConceptName } from '../../util/conceptNames'
import type { Constants } from '../../util/constants/constants'
import { RememberedAnswers } from '../rememberedAnswers'

/** The disposition board can do without its choices, and says so in time. */
const PATIENCE = 8000

interface Services {
  readonly constants: Constants
  readonly http: Pick<Http, 'get'>
}

interface DispositionConcept extends NamedRecord {
  readonly answers?: readonly {
    readonly uuid: string
    /** In the user's language. */
    readonly name: { readonly name: string }
    readonly names?: readonly ConceptName[]
    readonly mappings?: readonly { readonly display: string }[]
  }[]
}

/** What happens to a patient next, and what was decided before. Known to the server only. */
export class DispositionService {
  /**
   * One instance serves both concept lookups, so it must outlive a single call; creating it inside
   * `concept` would leave nothing remembered.
   */
  private readonly concepts: RememberedAnswers

  constructor(private readonly services: Services) {
    this.concepts = new RememberedAnswers(services)
  }

  /**
   * An arrow function held in a field keeps its `this` when passed around on its own. It reads
   * `concepts` when called, by which time the constructor has set it.
   */
  getDispositionActions = () =>
    this.concept(
      this.services.constants.dispositionConcept,
      'custom:(uuid,name,answers:(uuid,name,names:(name,locale,conceptNameType),mappings))',
    )
  getDispositionNoteConcept = () =>
    this.concept(this.services.constants.dispositionNoteConcept, 'custom:(uuid,name:(name))')

  /**
   * The two callers differ in name and representation, and both travel in the parameters. The
   * concept is searched by its full name, so the answer is a list of results and not a single
   * concept.
   */
  private concept(name: string, v: string) {
    return this.concepts.get<Results<DispositionConcept>>(this.services.constants.conceptSearchByFullNameUrl, {
      params: { name, v },
      patience: PATIENCE,
      accepts: hasList('results'),
    })
  }

  /**
   * Takes one visit or several, all under the same parameter name.
   */
  getDispositionByVisit(visitUuid: string | readonly string[]) {
    const { constants, http } = this.services
    return http.get<readonly object[]>(constants.zanvikDispositionByVisitUrl, {
      params: { visitUuid },
      accepts: isList,
    })
  }

  getDispositionByPatient(patientUuid: string, numberOfVisits?: number) {
    const { constants, http } = this.services
    return http.get<readonly object[]>(constants.zanvikDispositionByPatientUrl, {
      params: { patientUuid, numberOfVisits },
      accepts: isList,
    })
  }
}
