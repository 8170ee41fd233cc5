import type { LoadedEncounter } from '../../domain/consultation/consultation'
import { ObservationNames } from '../../domain/merge/observations/observationNames'
import { withoutUntouched } from '../../domain/merge/untouched'
import { asOne, hasMoreThanDrugs, saidOfEach } from '../../domain/parallelEncounters'
import type { Uuids } from '../../page/browser/uuids'
import type { EncounterDraft, EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { whileLocked } from '../../util/calls/locks'
import { sameRecord } from '../../util/sameRecord'
import { ServerRecord, type ServerRecordServices } from './serverRecord'

export interface RecordServices extends ServerRecordServices {
  readonly offlineService: { isOfflineApp(): boolean }
  readonly uuids: Uuids
}

type Observations = readonly ObservationRecord[]

interface Screen {
  /** The encounter as the screen shows it. */
  readonly loaded: LoadedEncounter
  /** Finds the one that is being written, for a screen that shows none. */
  readonly running?: () => Promise<LoadedEncounter>
  /** What a screen that has shown none of the `recorded` observations is to record beside them. */
  readonly beside?: (entered: Observations, recorded: Observations) => Observations
}

/**
 * The way of one screen's record into an encounter, through all tries of its save. The first try decides which encounter
 * that is: the one on the screen, else the one that is being written by then, else a new one.
 */
export class EncounterRecord {
  private readonly namesMade: string[] = []
  private readonly names = new ObservationNames(() => {
    const name = this.services.uuids.generateUuid()
    this.namesMade.push(name)
    return name
  })
  private encounter: Partial<EncounterTransaction> | undefined
  private atServer: ServerRecord

  constructor(
    private readonly services: RecordServices,
    private readonly screen: Screen,
  ) {
    const loaded = screen.loaded as Partial<EncounterTransaction>
    this.atServer = new ServerRecord(services, loaded)
    if (loaded.encounterUuid) this.encounter = loaded
  }

  /** Answers the encounter with everything that is recorded in it. */
  save(draft: EncounterDraft): Promise<EncounterTransaction> {
    if (this.encounter) return this.send(draft, this.encounter)
    // Two windows that save at once must not both begin an encounter.
    return whileLocked(`Zanvik first save ${draft.patientUuid}`, 'exclusive', async () =>
      this.send(draft, await this.findEncounter()),
    )
  }

  /** What the server has kept of earlier tries although the screen has changed it since. */
  get leftByEarlierTries() {
    return this.atServer.left
  }

  private async findEncounter(): Promise<Partial<EncounterTransaction>> {
    const running = ((await this.screen.running?.()) ?? {}) as Partial<EncounterTransaction>
    this.atServer = new ServerRecord(this.services, running)
    this.encounter = { ...running, encounterUuid: running.encounterUuid || this.services.uuids.generateUuid() }
    return this.encounter
  }

  private async send(draft: EncounterDraft, encounter: Partial<EncounterTransaction>): Promise<EncounterTransaction> {
    const { loaded, beside } = this.screen
    const { encounterDateTime, encounterTypeUuid, encounterUuid, providers, visitUuid } = encounter
    const isShown = encounterUuid === loaded.encounterUuid
    const entered = draft.observations ?? []
    const named = {
      ...draft,
      encounterUuid,
      encounterTypeUuid: (!isShown && encounterTypeUuid) || draft.encounterTypeUuid,
      encounterDateTime: draft.encounterDateTime || encounterDateTime,
      visitUuid: draft.visitUuid || visitUuid,
      providers: draft.providers?.length ? draft.providers : providers,
      // One that was only carried along would take the place of a colleague's.
      disposition: sameRecord(draft.disposition, loaded.disposition) ? undefined : draft.disposition,
      observations: this.names.give(isShown || !beside ? entered : beside(entered, encounter.observations ?? [])),
    }
    if (!this.services.offlineService.isOfflineApp()) return this.atServer.create(named)
    // The server works out values, such as the body mass index, from all that a save carries. A device posts it all
    // later.
    const shown = (encounter.parallel ?? [encounter]) as readonly EncounterTransaction[]
    const said = saidOfEach({ ...named, newObservations: this.namesMade }, shown)
    return this.store(
      said.map((each, at) =>
        withoutUntouched(each, (isShown && shown[at]) || (loaded as Partial<EncounterTransaction>)),
      ),
    )
  }

  /** What is corrected goes to where it was saved, also of encounters that the screen shows as one. */
  private async store([own, ...others]: readonly EncounterDraft[]): Promise<EncounterTransaction> {
    const { encounterService } = this.services
    // Only this one may be refused, and then nothing is to be stored.
    const { data: saved } = await encounterService.create(own as EncounterDraft)
    for (const each of others) if (hasMoreThanDrugs(each)) await encounterService.create(each)
    const read = others.map(({ encounterUuid }) => encounterService.findByEncounterUuid(String(encounterUuid)))
    const present = (await Promise.all(read)).flatMap(({ data }) => ('encounterUuid' in data ? data : []))
    return asOne(saved, present as EncounterTransaction[])
  }
}
