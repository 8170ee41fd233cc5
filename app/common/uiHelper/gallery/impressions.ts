import type { UIRouter } from '@uirouter/core'
import type { Configurations } from '../../appFramework/configurations'
import { besideObservation, pastInPassing, pastOf } from '../../offline/sync/visitOfItsTime'
import { HttpFailure } from '../../page/http/http'
import { Load } from '../../page/load/load'
import type { MessagingService } from '../../page/messages/messages'
import { model } from '../../page/model'
import type { Navigation } from '../../page/routing/navigation'
import { stayUntilSaved } from '../../page/routing/stayUntilSaved'
import type { NamedRecord } from '../../records/common'
import type { ConceptRecord } from '../../records/metadata'
import type { DomainServices } from '../../strategies/domainServices'
import { EncounterRecord, type RecordServices } from '../../strategies/recording/encounterRecord'
import { type RunningServices, runningEncounter } from '../../strategies/recording/runningEncounter'
import { known } from '../../util/calls/notOnDevice'
import { pause } from '../../util/calls/pause'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Spinner } from '../spinner/spinner'

export interface ImpressionServices
  extends RecordServices,
    RunningServices,
    Pick<DomainServices, 'encounterService' | 'observationsService'> {
  readonly configurations: Pick<Configurations, 'impressionConcept' | 'encounterConfig'>
  readonly constants: RunningServices['constants']
  readonly messagingService: Pick<MessagingService, 'refuse' | 'withdraw'>
  readonly navigation: Pick<Navigation, 'parameters'>
  readonly router: UIRouter
  readonly spinner: Pick<Spinner, 'forAjaxPromise'>
}

/** Milliseconds that a device's save gives the server to tell of the picture's visit. */
const PATIENCE = 1500

export const NOT_SAVED = 'GALLERY_IMPRESSION_NOT_SAVED_KEY'

interface SavedImpression {
  readonly uuid?: string
  readonly providers?: readonly NamedRecord[]
  readonly observationDateTime?: DateValue
  readonly value?: string
}

/** The way of one impression into an encounter. */
interface Entry {
  readonly record: EncounterRecord
  readonly observationDateTime?: Date
}

/** What clinicians have written about one picture, and what is being written. */
export class Impressions {
  sourceObs: readonly SavedImpression[] = []
  text = ''
  isSaving = false
  hasFailed = false
  readonly load = new Load(() => this.fetch())
  /** The same at every try: the server may have stored one whose answer was lost. */
  private entry: Entry | undefined
  /** What the server has last told of the picture's visit. */
  private past: Awaited<ReturnType<typeof pastOf>>

  constructor(
    private readonly services: ImpressionServices,
    private readonly patientUuid: string,
    private readonly imageUuid: string,
  ) {
    model(this, { services: false })
  }

  get hasUnsaved(): boolean {
    return this.text.trim() !== ''
  }

  get hasObsRelationship(): boolean {
    return this.sourceObs.length > 0
  }

  /** A device asks for the picture's visit with the first letter, so that a slow server has time until the save. */
  write(text: string): void {
    if (!this.text && this.isOnDevice) void this.askPast().catch(() => undefined)
    this.text = text
  }

  /** After a failure the text stays, to be saved again. */
  async saveImpression(): Promise<void> {
    if (this.isSaving) return
    const { messagingService, router, spinner } = this.services
    this.isSaving = true
    this.hasFailed = false
    messagingService.withdraw('error', NOT_SAVED)
    try {
      await spinner.forAjaxPromise(stayUntilSaved(router, () => this.send(this.text)))
    } catch (failure) {
      this.hasFailed = true
      // The viewer lies over the page's messages, but may have been closed meanwhile.
      messagingService.refuse(NOT_SAVED)
      if (failure instanceof HttpFailure) return
      throw failure
    } finally {
      this.isSaving = false
    }
    this.text = ''
    this.entry = undefined
    await this.reload()
  }

  /** What is there stays while the list is on its way, or when that fails. */
  async reload(): Promise<void> {
    await this.load.run()
    this.sourceObs = this.load.value ?? this.sourceObs
  }

  /**
   * An impression belongs to the consultation that is being written. That of a patient who has gone home goes into the visit
   * of its picture, and tells when it was made.
   */
  private async newEntry(): Promise<Entry> {
    const { patientUuid, services } = this
    // A visit may have been opened or closed since the writing began.
    const asked = this.askPast()
    // A device saves without the server, too, by what it was told before.
    await (this.isOnDevice ? Promise.race([asked.catch(() => undefined), pause(PATIENCE)]) : asked)
    const { past } = this
    const running = async () => {
      const found = await runningEncounter(services, { ...services.navigation.parameters, patientUuid })
      return past ? besideObservation(found, past) : found
    }
    const madeAt = services.retrospectiveEntryService.getRetrospectiveDate() ?? DateUtil.now()
    return {
      record: new EncounterRecord(services, { loaded: {}, running }),
      observationDateTime: past && madeAt,
    }
  }

  private get isOnDevice(): boolean {
    return this.services.offlineService.isOfflineApp()
  }

  private async askPast(): Promise<void> {
    const ask = this.isOnDevice ? pastInPassing : pastOf
    this.past = await ask(this.services, this.patientUuid, this.imageUuid)
  }

  private async fetch(): Promise<readonly SavedImpression[]> {
    const { data } = known(await this.services.observationsService.getObsRelationship(this.imageUuid))
    return Array.isArray(data) ? data : []
  }

  private async send(value: string): Promise<void> {
    const { configurations, constants } = this.services
    const concept = configurations.impressionConcept() as Partial<ConceptRecord>
    if (!concept.uuid) throw new Error('The dictionary has no concept for impressions')
    const targetObsRelation = {
      relationshipType: constants.qualifiedByRelationshipType,
      targetObs: { uuid: this.imageUuid },
    }
    this.entry ??= await this.newEntry()
    const { observationDateTime, record } = this.entry
    await record.save({
      patientUuid: this.patientUuid,
      encounterTypeUuid: configurations.encounterConfig().getConsultationEncounterTypeUuid(),
      observationDateTime,
      observations: [{ value, concept: { uuid: concept.uuid }, targetObsRelation, observationDateTime }],
    })
  }
}
