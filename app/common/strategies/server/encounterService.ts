/*
 * Reads and writes encounters, with most of the work in making one create complete. The entered
 * observations get identifiers, and are compared with the server's where they take something back.
 * Then save posts what can go at once and calls itself for the drug orders that must wait. The
 * answer is held against what was entered, and any difference brings one more save with that
 * remainder alone. The later posts carry the encounterUuid of an answer, which ties them to the
 * same encounter. Whatever is saved or discharged is completed by buildEncounter, which changes
 * the object it is given.
 */
import type { EmptyEncounter } from '../../domain/emptyEncounter'
import { reduceConcepts } from '../../domain/encounterBuild'
import type { EncounterConfig } from '../../domain/encounterConfig'
import { unsentPart } from '../../domain/encounterMerge'
import { withPostedDisposition, withSentDisposition } from '../../domain/merge/disposition'
import { afterStops, postedAtOnce } from '../../domain/merge/drugs/drugOrderPosts'
import { mayHavePassedOver, passedOver } from '../../domain/merge/observations/passedOver'
import { sparingOthers, takesBack } from '../../domain/merge/observations/takenBack'
import { withoutRepeats } from '../../domain/merge/repeats/repeatedPost'
import { readAtServer } from '../../offline/sync/atServer'
import { inVisitOfItsTime } from '../../offline/sync/visitOfItsTime'
import { hasFieldsLike, hasList, isRecord } from '../../page/http/answers'
import type { Envelope, NamedRecord, Results } from '../../records/common'
import type { EncounterDraft, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { generateUuid } from '../../util/uuid'
import type { EncounterDomainService, EncounterQuery } from '../domainServices'
import { encounterProviders, type ProviderSources } from '../encounterProviders'
import { emptyResults } from '../fixedAnswers'
import { typeMapping } from './entityMapping'
import type { ServerServices } from './serverServices'

interface Services extends ServerServices, ProviderSources {
  readonly configurations: { defaultEncounterType(): string | null | undefined; encounterConfig(): EncounterConfig }
  readonly offlineService: { isOfflineApp(): boolean }
}

/**
 * The fields that getEncountersForEncounterType asks for. It reads encounterProviders and provider
 * from the answer, so these must stay in the list.
 */
const OF_TYPE =
  'custom:(uuid,encounterProviders:(provider:(uuid,person:(preferredName:(display)))),visit:(uuid,startDatetime,stopDatetime),obs:(uuid,concept:(uuid,name),groupMembers:(id,uuid,obsDatetime,value)))'

interface WithProviders {
  readonly encounterProviders?: readonly { readonly provider?: object | null }[] | null
}

/** Only what names its encounter says that this was saved. */
const isSaved = (data: unknown) => isRecord(data) && typeof data.encounterUuid === 'string'

/** A post that the browser repeats by itself then stores each once. */
const withUuids = (observations: readonly ObservationRecord[] | null | undefined): ObservationRecord[] =>
  (observations ?? []).map(each => ({
    ...each,
    uuid: each.uuid || (each.voided ? undefined : generateUuid()),
    groupMembers: withUuids(each.groupMembers),
  }))

/**
 * Spread over a draft, this empties what an earlier post has already carried, before the remainder
 * is laid on top.
 */
const nothingElse = { zanvikDiagnoses: [], orders: [], drugOrders: [], extensions: {} }

export class EncounterService implements EncounterDomainService {
  constructor(private readonly services: Services) {}

  /**
   * Fills in the draft itself and answers the same object. Providers that are given are kept; an
   * empty list counts as none.
   */
  buildEncounter(encounter: EncounterDraft): EncounterDraft {
    encounter.observations = reduceConcepts(encounter.observations ?? [])
    if (!encounter.providers?.length)
      encounter.providers = encounterProviders(this.services).map(({ uuid }) => ({ uuid }))
    return encounter
  }

  /**
   * Looks for a type mapped to the program, else to the login location, and falls back on the
   * default type if nothing is mapped.
   */
  async getEncounterType(
    programUuid?: string | null,
    loginLocationUuid?: string | null,
  ): Promise<NamedRecord | undefined> {
    const { configurations, constants, http } = this.services
    // This and the next line must choose alike. With an empty programUuid and a location L, both
    // take the location: L is sought under location_encountertype.
    const entityUuid = programUuid || loginLocationUuid
    const mappingType = programUuid ? 'program_encountertype' : 'location_encountertype'
    // With neither a program nor a location there is no request for a mapping. Only the first
    // mapping of the first result counts.
    const mapped =
      entityUuid && (await typeMapping(this.services, { entityUuid, mappingType })).data.results[0]?.mappings?.[0]
    if (mapped) return mapped
    return (
      await http.get<NamedRecord>(
        `${constants.encounterTypeUrl}/${encodeURIComponent(configurations.defaultEncounterType() ?? '')}`,
      )
    ).data
  }

  /**
   * A second post says what the server has passed over, because somebody else had changed the same things meanwhile, and
   * takes back what it has twice.
   */
  async create(encounter: EncounterDraft): Promise<Envelope<EncounterTransaction>> {
    // Kept as it was entered, since the list that is posted may be changed by sparingOthers, and
    // passedOver has to compare the answer with the whole entry.
    const entered = withUuids(encounter.observations)
    encounter.observations = await this.sparingOthers(entered, encounter)
    const answer = await this.save(encounter)
    const observations = await this.passedOver(entered, answer.data)
    const corrected = withPostedDisposition(withoutRepeats(answer.data, encounter), encounter as EncounterTransaction)
    // The second test is one of identity: an answer that came back as another object means that
    // something was corrected, even if no observation is missing. Only when both hold is the first
    // answer the final one.
    if (observations.length === 0 && corrected === answer.data) return answer
    const rest = unsentPart(withSentDisposition(corrected))
    const { disposition, encounterDateTime, encounterUuid, orders, visitUuid, zanvikDiagnoses } = rest
    const unsaid = { encounterDateTime, encounterUuid, visitUuid, disposition, observations, orders, zanvikDiagnoses }
    // The order of the spreads matters. The draft gives the patient and the like, nothingElse
    // empties its lists, and the remainder fills in some of them again. Drug orders and extensions
    // stay empty, so they aren't posted twice. The caller gets the answer of this last save.
    return this.save({ ...encounter, ...nothingElse, ...unsaid })
  }

  private async sparingOthers(posted: readonly ObservationRecord[], { encounterUuid }: EncounterDraft) {
    // A new encounter holds nothing of others, and a post that takes nothing back can't touch
    // theirs, so neither costs a read.
    if (!encounterUuid || !takesBack(posted)) return posted
    return sparingOthers(posted, (await readAtServer(this.services, encounterUuid, posted))?.observations)
  }

  private async passedOver(
    posted: readonly ObservationRecord[],
    { encounterUuid, observations }: EncounterTransaction,
  ) {
    // The answer itself tells whether anything may be missing, and the encounter is read only
    // then.
    if (!observations || !mayHavePassedOver(posted, observations)) return []
    const whole = (await readAtServer(this.services, encounterUuid, posted))?.observations
    // What is still unsaid goes through the same check as the first post, against the state just
    // read.
    return sparingOthers(passedOver(posted, whole).unsaid, whole)
  }

  /**
   * Calls itself until postedAtOnce holds nothing back, and answers with the last post. With two
   * orders waiting, the first post goes without them, and they follow in the next.
   */
  private async save(encounter: EncounterDraft): Promise<Envelope<EncounterTransaction>> {
    const { constants, http } = this.services
    const { post, rest: waiting } = postedAtOnce(encounter)
    const record = this.buildEncounter(post)
    const answer = await http.post<EncounterTransaction>(constants.zanvikEncounterUrl, record, {
      accepts: isSaved,
      // Given as a function, so nothing is worked out for it unless it is called.
      amended: () => inVisitOfItsTime(this.services, record),
    })
    if (waiting.length === 0) return answer
    // The waiting orders are matched with both the posted ones and the server's answer to them, so
    // this can't be done before the first post has succeeded.
    const drugOrders = afterStops(waiting, post.drugOrders, answer.data.drugOrders)
    const { encounterDateTime, encounterUuid, visitUuid } = answer.data
    // The identifier comes from the answer, as the draft of a new encounter may have had none. The
    // disposition and the observations are emptied because the first post has carried them.
    const rest = { encounterDateTime, encounterUuid, visitUuid, disposition: undefined, observations: [], drugOrders }
    return this.save({ ...encounter, ...nothingElse, ...rest })
  }

  /**
   * Completes the draft as a save does, but posts once: there is no check for what was passed
   * over, and no order is held back.
   */
  discharge(encounter: EncounterDraft) {
    const { constants, http } = this.services
    return http.post(constants.dischargeUrl, this.buildEncounter(encounter))
  }

  delete(encounterUuid: string, reason: string) {
    return this.services.http.delete(this.addressOf(encounterUuid), { params: { reason } })
  }

  search(visitUuid: string, encounterDate?: string) {
    const { constants, http } = this.services
    const { emrEncounterUrl, includeAllObservations: includeAll } = constants
    // A date leads to a GET at another address with the single visit; without one, the visit is
    // posted to the find address as a list of one.
    return encounterDate
      ? this.get(emrEncounterUrl, { visitUuid, encounterDate, includeAll })
      : http.post(this.addressOf('find'), { visitUuids: [visitUuid], includeAll })
  }

  find(query: EncounterQuery) {
    const { http } = this.services
    // The pattern is anchored at both ends, so a field such as encounterUuids doesn't match it.
    return http.post<EncounterTransaction | EmptyEncounter>(this.addressOf('find'), query, {
      accepts: hasFieldsLike(/^(encounterUuid|observations)$/),
    })
  }

  findByEncounterUuid(encounterUuid: string) {
    return this.get<EncounterTransaction>(this.addressOf(encounterUuid), { includeAll: true })
  }

  /** Each with the first of its providers as `provider`. */
  async getEncountersForEncounterType(patient: string, encounterType: string) {
    const { constants, http } = this.services
    const answer = await http.get<Results<WithProviders>>(constants.encounterUrl, {
      params: { patient, encounterType, v: OF_TYPE },
      accepts: hasList('results'),
    })
    // The list of providers is taken out of each encounter. If it is missing or empty, or its
    // first entry has no provider, the result is null and not undefined.
    const results = answer.data.results.map(({ encounterProviders, ...encounter }) => ({
      ...encounter,
      provider: encounterProviders?.[0]?.provider ?? null,
    }))
    return { ...answer, data: { ...answer.data, results } }
  }

  async getDigitized(patient: string) {
    const { configurations, constants, offlineService } = this.services
    // Answered before the encounter configuration is read, so a device needs neither that nor the
    // server here.
    if (offlineService.isOfflineApp()) return emptyResults()
    const encounterType = configurations.encounterConfig().getPatientDocumentEncounterTypeUuid()
    return this.get<Results<object>>(constants.encounterUrl, { patient, encounterType, v: 'custom:(uuid,obs:(uuid))' })
  }

  /** The online client sends at once. */
  async hasUnsent(): Promise<boolean> {
    return false
  }

  /**
   * Encoding keeps the name a single part of the path: a/b becomes a%2Fb.
   */
  private addressOf = (name: string) => `${this.services.constants.zanvikEncounterUrl}/${encodeURIComponent(name)}`

  private get<T>(url: string, params: Readonly<Record<string, string | boolean | undefined>>) {
    return this.services.http.get<T>(url, { params })
  }
}
