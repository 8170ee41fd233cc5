import { NamesOfToday } from '../../appFramework/settings/namesOfToday'
import type { Known } from '../../appFramework/settings/settingNames'
import { UNNOTICED } from '../../appFramework/settings/unnoticed'
import type { OfflineService } from '../../offline/offlineService'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import { type Http, HttpFailure } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { ConceptRecord } from '../../records/metadata'
import { pause } from '../../util/calls/pause'
import type { Constants } from '../../util/constants/constants'
import type { Clock } from '../../util/dates/clock'

interface Services extends StoreChoice {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'conceptSearchByFullNameUrl'>
  readonly http: Pick<Http, 'get'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'isAndroidApp' | 'isOfflineApp' | 'setItem'>
}

const NAME = 'custom:(uuid,name)'

const isThat = (found: string, name: string) => found === name || found.toLowerCase() !== name.toLowerCase()

/**
 * Says whether there are concepts of the names in settings. A device has only those of its forms, so the server has the
 * last word; without its answer nothing is said. Settings name many, so those that exist are asked about once a day.
 */
export class KnownConcepts {
  private readonly answers = new Map<string, string | null>()
  private readonly foundToday: NamesOfToday
  private isServerSilent = false

  /** What settings may name. */
  readonly names: Known = { concept: name => this.has(name), 'concept spelt': name => this.hasSpelt(name) }

  constructor(private readonly services: Services) {
    this.foundToday = new NamesOfToday(services, 'knownConcepts')
  }

  /** Capitals don't matter. */
  async has(name: string): Promise<boolean | undefined> {
    if (this.foundToday.hasInAnyCase(name)) return true
    const found = await this.find(name)
    return found === undefined ? undefined : found !== null
  }

  /** For names that are compared letter by letter. In another language the server answers with another name. */
  async hasSpelt(name: string): Promise<boolean | undefined> {
    const found = await this.find(name)
    return found === undefined ? undefined : found !== null && isThat(found, name)
  }

  /** What the concept is called; null when there is none. */
  private async find(name: string): Promise<string | null | undefined> {
    if (this.foundToday.has(name)) return name
    if (!this.answers.has(name)) {
      const found = (await this.ofDevice(name)) ?? (await this.ofServer(name))
      if (found === undefined) return undefined
      this.answers.set(name, found)
      // Whoever gives a concept its right spelling sees at once that it is right.
      if (found) this.foundToday.add(isThat(found, name) ? name : found)
    }
    return this.answers.get(name)
  }

  /** Other spellings are left to the server: here they would take a look through all that the device has. */
  private async ofDevice(name: string): Promise<string | undefined> {
    if (!this.services.offlineService.isOfflineApp()) return undefined
    // A tablet's store keeps the page from everything else while it answers, and settings hold dozens of names.
    await pause()
    return (await storeOf(this.services).getConceptByName(name))?.data.results[0]?.name.name
  }

  private async ofServer(name: string): Promise<string | null | undefined> {
    const { constants, http } = this.services
    if (this.isServerSilent) return undefined
    try {
      const options = { ...UNNOTICED, params: { name, v: NAME } }
      const { data } = await http.get<Results<ConceptRecord>>(constants.conceptSearchByFullNameUrl, options)
      const names = data.results.map(({ name: { name } }) => name)
      return names.find(found => found === name) ?? names[0] ?? null
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      this.isServerSilent = true
      return undefined
    }
  }
}
