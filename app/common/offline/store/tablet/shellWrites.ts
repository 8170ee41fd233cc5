import type { EncounterTransaction } from '../../../records/encounter'
import type { PatientProfile } from '../../../records/patient'
import { StoreFailure } from '../core/storeFailure'
import type { GroupedWrite, LocalStore, PostponedObject, StoredEncounter, WriteOperation } from '../localStore'
import type { NativeObjects } from './nativeObjects'
import { json, readAnswer as read } from './shellAnswers'
import { getNotes, insertMarker, setNotes } from './shellMarker'
import { encounterForShell } from './storedEncounter'
import { forShell, fromShell, type ShellProfile } from './storedPatient'
import { addObservations, renewObservations, type Unfinished, UnfinishedWrites } from './unfinishedWrites'
import { whyNotStored } from './whyNotStored'

export type WritableShell = Pick<
  NativeObjects,
  'AndroidOfflineService' | 'AndroidConceptDbService' | 'AndroidFormDbService'
>

type AtOnce<K extends keyof LocalStore> = (...args: Parameters<LocalStore[K]>) => unknown

const POSTPONED = 'postponed'

/**
 * What is written to one database of the shell. Each of the shell's calls is a transaction of its own, so a group that
 * fails keeps its beginning: every write can be repeated, and what was half written is made whole.
 */
export class ShellWrites {
  private readonly unfinished: UnfinishedWrites

  constructor(
    private readonly shell: WritableShell,
    private readonly key: string,
  ) {
    this.unfinished = new UnfinishedWrites(shell.AndroidOfflineService, key)
  }

  private get records() {
    return this.shell.AndroidOfflineService
  }

  /** Carries out writes in their order, and answers the last. */
  inOrder(writes: readonly GroupedWrite[]): unknown {
    const notes = writes.flatMap(write => this.unfinishedBy(write))
    let answer: unknown
    let current: GroupedWrite | undefined
    try {
      this.unfinished.begin(notes)
      for (current of writes) answer = Reflect.apply(this.operations[current.operation], undefined, current.args)
      this.unfinished.end(notes)
      return answer
    } catch (failure) {
      this.unfinished.mend(notes)
      throw failure instanceof StoreFailure ? failure : this.whyNotStored(current)
    }
  }

  /** Makes whole what an earlier page has left half written. */
  mendEarlier(): void {
    this.unfinished.mendEarlier()
  }

  getPostponedObjects = () => getNotes<PostponedObject>(this.records, POSTPONED)

  private whyNotStored(write: GroupedWrite | undefined): StoreFailure {
    const patient = write?.operation === 'createPatient' ? write.args[0].patient : undefined
    return whyNotStored(this.records, write?.args, patient)
  }

  private unfinishedBy(write: GroupedWrite): readonly Unfinished[] {
    if (write.operation === 'insertEncounterData') return [{ encounterUuid: write.args[0].encounterUuid }]
    if (write.operation !== 'createPatient') return []
    const { uuid, voided } = write.args[0].patient
    const before = voided ? undefined : this.patient(uuid)
    return before ? [before] : []
  }

  private patient = (uuid: string) => read<ShellProfile | undefined>(this.records.getPatientByUuid(uuid, this.key))

  private readonly operations: { readonly [K in WriteOperation]: AtOnce<K> } = {
    createPatient: profile => this.createPatient(profile),
    insertEncounterData: encounter => this.insertEncounterData(encounter),
    insertVisitData: visit => read(this.records.insertVisitData(json(visit), this.key)),
    insertLabOrderResults: (uuid, results) => read(this.records.insertLabOrderResults(uuid, json(results))),
    insertConceptAndUpdateHierarchy: (data, parents) =>
      this.shell.AndroidConceptDbService.insertConceptAndUpdateHierarchy(json(data), parents ? json(parents) : null),
    insertForm: form => this.shell.AndroidFormDbService.insertForm(json(form)),
    insertAddressHierarchy: entry => read(this.records.insertAddressHierarchy(json(entry))),
    insertMarker: (name, eventUuid, filters) => insertMarker(this.records, name, eventUuid, filters),
    postponeObject: object => this.setPostponed([...this.postponedBut(object.url), object]),
    forgetPostponedObject: url => this.setPostponed(this.postponedBut(url)),
  }

  private postponedBut = (url: string) => this.getPostponedObjects().filter(each => each.url !== url)

  private setPostponed(objects: readonly PostponedObject[]): void {
    setNotes(this.records, POSTPONED, objects)
  }

  private createPatient(profile: PatientProfile): { readonly data: PatientProfile | undefined } {
    const { uuid, voided } = profile.patient
    const before = this.patient(uuid)
    // The shell takes no notice of a voided patient, and leaves what a record no longer holds.
    if (before || voided) this.records.deletePatientData(uuid)
    if (voided) return { data: undefined }
    const { data } = read<{ data: ShellProfile }>(this.records.createPatient(json(forShell(profile, before))))
    return { data: fromShell(data) }
  }

  private insertEncounterData(encounter: EncounterTransaction): unknown {
    if (encounter.observations?.some(({ uuid, voided }) => !uuid && !voided))
      throw new StoreFailure('refused', `An observation of the encounter ${encounter.encounterUuid} has no identifier`)
    const before = this.encounter(encounter.encounterUuid)
    const answer = read(this.records.insertEncounterData(json(encounterForShell(encounter)), this.key))
    try {
      if (before) renewObservations(this.records, this.key, encounter)
      else addObservations(this.records, this.key, encounter)
      return answer
    } catch (failure) {
      // Nobody may find what was told as not saved. The shell can't delete an encounter, so a new one stays empty.
      this.records.insertEncounterData(json(before ?? encounterForShell(emptied(encounter))), this.key)
      throw failure
    }
  }

  private encounter = (uuid: string) =>
    read<StoredEncounter | undefined>(this.records.findEncounterByEncounterUuid(uuid, this.key))?.encounter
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
