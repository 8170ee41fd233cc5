import type { AppService } from '../../appFramework/appService'
import type { Http } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { ConceptRecord } from '../../records/metadata'
import { shareCall } from '../../util/calls/shareCall'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { ConceptSetUi, FreeTextSearch } from './conceptSetUi'

interface Services {
  readonly appService: Pick<AppService, 'getAppDescriptor'>
  readonly constants: Pick<Constants, 'conceptSearchByFullNameUrl'>
  readonly http: Pick<Http, 'get'>
}

const LOOKUPS = [
  ['codedConceptName', 'codedConceptUuid'],
  ['conceptSetName', 'conceptSetUuid'],
] as const

/** Hands out the settings of fields, as the page's configuration has them. */
export class ConceptSetUiConfigService {
  /** Copies, because what is looked up is written into them. */
  private readonly copies = new WeakMap<object, ConceptSetUi>()

  constructor(private readonly services: Services) {}

  /** Answers at once. Identifiers that have to be looked up appear when the server has answered. */
  getConfig(): ConceptSetUi {
    const descriptor = this.services.appService.getAppDescriptor()
    if (!descriptor) return {}
    const config =
      this.copies.get(descriptor) ?? structuredClone(descriptor.getConfigValue<ConceptSetUi>('conceptSetUI'))
    if (!config) return {}
    this.copies.set(descriptor, config)
    for (const settings of Object.values(config)) {
      const search = settings?.freeTextAutocomplete
      if (search && typeof search === 'object') this.complete(search)
    }
    return config
  }

  private complete(search: FreeTextSearch): void {
    for (const [nameField, uuidField] of LOOKUPS) {
      const name = search[nameField]
      if (!name || search[uuidField]) continue
      this.uuidOf(name)
        .then(uuid => uuid && Object.assign(search, { [uuidField]: uuid }))
        .catch(failure => diagnosticLog(`The concept ${name} could not be looked up`, failure))
    }
  }

  private readonly uuidOf = shareCall(async (name: string) => {
    const { constants, http } = this.services
    const params = { name, v: 'custom:(uuid,name)' }
    const { data } = await http.get<Results<ConceptRecord>>(constants.conceptSearchByFullNameUrl, { params })
    return data.results.find(concept => concept.name.name === name)?.uuid
  })
}
