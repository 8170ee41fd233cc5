/*
 * Gives each page descriptor one configuration of concept fields and fills in the concept
 * identifiers that free-text searches need. The first call for a descriptor reads `conceptSetUI`
 * and copies the entries whose search will be written to; later calls return that same object.
 * Each call also starts lookups for identifiers still absent, without waiting for them, so holders
 * of the object see them appear in it.
 */
import type { AppService } from '../../appFramework/appService'
import { UNNOTICED } from '../../appFramework/settings/unnoticed'
import type { Http } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { ConceptRecord } from '../../records/metadata'
import { shareCall } from '../../util/calls/shareCall'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import { copied } from '../../util/settingPlaces'
import type { ConceptSettings, ConceptSetUi, FreeTextSearch } from './conceptSetUi'

interface Services {
  readonly appService: Pick<AppService, 'getAppDescriptor'>
  readonly constants: Pick<Constants, 'conceptSearchByFullNameUrl'>
  readonly http: Pick<Http, 'get'>
}

const LOOKUPS = [
  ['codedConceptName', 'codedConceptUuid'],
  ['conceptSetName', 'conceptSetUuid'],
] as const

/**
 * The setting may also be a plain switch, and `typeof null` is 'object' too, hence both checks.
 * Only a real search object has identifiers to fill in.
 */
const searchOf = (settings: ConceptSettings | undefined): FreeTextSearch | undefined => {
  const search = settings?.freeTextAutocomplete
  return typeof search === 'object' && search ? search : undefined
}

/** Identifiers will be written into a search, so it becomes a record of its own. */
function withOwnSearch(settings: ConceptSettings | undefined): ConceptSettings | undefined {
  const search = searchOf(settings)
  return settings && search ? copied(settings, { ...settings, freeTextAutocomplete: { ...search } }) : settings
}

/** Hands out the settings of fields, as the page's configuration has them. */
export class ConceptSetUiConfigService {
  /** By the page's descriptor, which would join the hospital's files anew at each call. */
  private readonly configs = new WeakMap<object, ConceptSetUi>()

  constructor(private readonly services: Services) {}

  /** Answers at once. Identifiers that have to be looked up appear when the server has answered. */
  getConfig(): ConceptSetUi {
    const descriptor = this.services.appService.getAppDescriptor()
    // Nothing is kept in this case, so a call made once there is a descriptor still reads the real
    // configuration.
    if (!descriptor) return {}
    const config = this.configs.get(descriptor) ?? this.read(descriptor.getConfigValue<ConceptSetUi>('conceptSetUI'))
    this.configs.set(descriptor, config)
    // Runs for a kept configuration too, which gives a lookup that failed earlier another try.
    for (const settings of Object.values(config)) this.complete(searchOf(settings))
    return config
  }

  private read(config: ConceptSetUi | null): ConceptSetUi {
    // Without a free-text search nothing will be written, so the configuration is handed on
    // uncopied; null becomes an empty one.
    if (!Object.values(config ?? {}).some(searchOf)) return config ?? {}
    const entries = Object.entries(config ?? {}).map(([name, settings]) => [name, withOwnSearch(settings)])
    return copied(config ?? {}, Object.fromEntries(entries))
  }

  private complete(search: FreeTextSearch | undefined): void {
    for (const [nameField, uuidField] of LOOKUPS) {
      const name = search?.[nameField]
      // An identifier that is configured or already found is left alone, so repeated calls ask
      // only for what is still absent.
      if (!search || !name || search[uuidField]) continue
      this.uuidOf(name)
        .then(uuid => uuid && Object.assign(search, { [uuidField]: uuid }))
        .catch(failure => diagnosticLog(`The concept ${name} could not be looked up`, failure))
    }
  }

  private readonly uuidOf = shareCall(async (name: string) => {
    const { constants, http } = this.services
    const options = { ...UNNOTICED, params: { name, v: 'custom:(uuid,name)' } }
    const { data } = await http.get<Results<ConceptRecord>>(constants.conceptSearchByFullNameUrl, options)
    // The search may return concepts of other names, so only an exact match counts, capitals
    // included. Without one the result is undefined and the search stays as it was.
    return data.results.find(concept => concept.name.name === name)?.uuid
  })
}
