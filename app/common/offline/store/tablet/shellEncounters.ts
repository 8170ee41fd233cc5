import type { EncounterTransaction, VisitRecord } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { StoreFailure } from '../core/storeFailure'
import type { StoredEncounter, VisitStart } from '../localStore'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read, readList, succeeds } from './shellAnswers'
import { encounterForShell, observationsForShell } from './storedEncounter'

/** Encounters, together with the rows by which the shell finds their observations. */
export class ShellEncounters {
  constructor(
    private readonly shell: AndroidOfflineService,
    private readonly key: string,
    /** Is told of an encounter that is stored, while the rows of its observations are not. */
    private readonly leave: (encounterUuid: string) => void,
  ) {}

  insert(encounter: EncounterTransaction): unknown {
    const { encounterUuid, observations } = encounter
    if (observations?.some(({ uuid, voided }) => !uuid && !voided))
      throw new StoreFailure('refused', `An observation of the encounter ${encounterUuid} has no identifier`)
    const before = this.stored(encounterUuid)
    const answer = this.insertAlone(encounter)
    try {
      if (before) this.shell.deleteByEncounterUuid(this.key, encounterUuid)
      this.insertObservations(encounter)
    } catch (failure) {
      // Nobody may find what was told as not saved. The shell can't delete an encounter, so a new one stays empty.
      if (succeeds(() => this.insertAlone(before ?? emptied(encounter)))) throw failure
      // A full disk may not take that either. What stays is saved, and must be sent.
      this.leave(encounterUuid)
    }
    return answer
  }

  /** Writes the observations of a stored encounter once more. */
  complete(uuid: string): void {
    const stored = this.stored(uuid)
    if (!stored) return
    this.shell.deleteByEncounterUuid(this.key, uuid)
    this.insertObservations(stored)
  }

  /** The encounters that count to another visit, because this one was not stored yet. */
  waitingFor({ uuid, patient }: VisitRecord): readonly string[] {
    if (this.hasVisit(uuid)) return []
    const query = { patientUuid: patient?.uuid ?? null, visitUuids: [uuid] }
    const stored = readList<StoredEncounter>(this.shell.getEncountersByVisits(json(query)))
    return stored.map(({ encounter }) => encounter.encounterUuid)
  }

  private insertAlone = (encounter: EncounterTransaction) =>
    read(this.shell.insertEncounterData(json(encounterForShell(encounter)), this.key))

  private insertObservations(encounter: EncounterTransaction): void {
    const observations = json(observationsForShell(encounter))
    this.shell.insertObservationData(encounter.patientUuid, this.countedVisit(encounter), observations, this.key)
  }

  /**
   * The shell finds observations by the stored visits, or those without any. Until its own has arrived, an encounter
   * counts to the patient's latest, unless it is older than that.
   */
  private countedVisit({ encounterDateTime, patientUuid, visitUuid }: EncounterTransaction): string | null {
    if (!visitUuid || this.hasVisit(visitUuid)) return visitUuid ?? null
    const [latest] = readList<VisitStart>(this.shell.getVisitsByPatientUuid(patientUuid, 1))
    if (!latest) return null
    const isOlder = Number(DateUtil.parse(encounterDateTime)) < Number(DateUtil.parse(latest.startDatetime))
    return isOlder ? visitUuid : latest.uuid
  }

  private hasVisit = (uuid: string) => read(this.shell.getVisitByUuid(uuid)) !== undefined

  private stored = (uuid: string) =>
    read<StoredEncounter | undefined>(this.shell.findEncounterByEncounterUuid(uuid, this.key))?.encounter
}

const emptied = ({
  encounterUuid,
  patientUuid,
  encounterDateTime,
  encounterType,
  providers,
}: EncounterTransaction): EncounterTransaction => ({
  encounterUuid,
  patientUuid,
  encounterDateTime,
  encounterType,
  providers,
  observations: [],
})
