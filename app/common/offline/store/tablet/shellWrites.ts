import type { VisitRecord } from '../../../records/encounter'
import type { PatientProfile, PatientRecord } from '../../../records/patient'
import { sameRecord } from '../../../util/sameRecord'
import type { GroupedWrite, LocalStore, PostponedObject, WriteOperation } from '../localStore'
import type { NativeObjects } from './nativeObjects'
import { json, readAnswer as read, succeeds } from './shellAnswers'
import { ShellEncounters } from './shellEncounters'
import { getMarker, getNotes, insertMarker, setNotes } from './shellMarker'
import { forShell, fromShell, type ShellProfile } from './storedPatient'
import { type Unfinished, UnfinishedWrites } from './unfinishedWrites'
import { explained, hasPatients } from './whyNotStored'

type WritableShell = Pick<NativeObjects, 'AndroidOfflineService' | 'AndroidConceptDbService' | 'AndroidFormDbService'>

type AtOnce<K extends keyof LocalStore> = (...args: Parameters<LocalStore[K]>) => unknown

const POSTPONED = 'postponed'

const patientOf = (write: GroupedWrite): PatientRecord | undefined =>
  write.operation === 'createPatient' ? write.args[0].patient : undefined

/** Numbers and attributes have rows of their own. */
const rowsOf = ({ patient: { identifiers, person } }: ShellProfile) => [identifiers, person?.attributes]
const holdsSameRows = (one: ShellProfile, other: ShellProfile) => sameRecord(rowsOf(one), rowsOf(other))

/**
 * What is written to one database of the shell. Each of the shell's calls is a transaction of its own, so a group that
 * fails keeps its beginning: every write can be repeated, and what was half written is made whole.
 */
export class ShellWrites {
  private readonly encounters: ShellEncounters
  private readonly unfinished: UnfinishedWrites
  private readonly written = new Set<string>()
  private wasEmpty: boolean | undefined

  constructor(
    private readonly shell: WritableShell,
    private readonly key: string,
  ) {
    this.encounters = new ShellEncounters(this.records, key, encounterUuid => this.unfinished.leave({ encounterUuid }))
    this.unfinished = new UnfinishedWrites(this.records, note => this.makeWhole(note))
  }

  private get records() {
    return this.shell.AndroidOfflineService
  }

  /** Carries out writes in their order, and answers the last. */
  inOrder(writes: readonly GroupedWrite[]): unknown {
    const notes = writes.flatMap(write =>
      write.operation === 'insertEncounterData' ? [{ encounterUuid: write.args[0].encounterUuid }] : [],
    )
    const carryOut = () => writes.map(write => this.carryOut(write)).at(-1)
    return explained(this.records, writes, () => this.unfinished.during(notes, carryOut))
  }

  private carryOut(write: GroupedWrite): unknown {
    const operation = this.operations[write.operation]
    return explained(this.records, write.args, () => Reflect.apply(operation, undefined, write.args), patientOf(write))
  }

  /** Makes whole what an earlier page, or an earlier screen of this one, has left half written. */
  mendEarlier(): void {
    if (!this.unfinished.isWhole) this.unfinished.mendEarlier()
  }

  get isWhole(): boolean {
    return this.unfinished.isWhole
  }

  getPostponedObjects = () => getNotes<PostponedObject>(this.records, POSTPONED)

  private makeWhole(note: Unfinished): void {
    if ('encounterUuid' in note) return void this.encounters.complete(note.encounterUuid)
    const stored = this.patient(note.patient.uuid)
    if (!stored) this.create(note)
    else if (!holdsSameRows(stored, note))
      this.unfinished.during([stored], () => {
        this.records.deletePatientData(stored.patient.uuid)
        this.create(stored)
      })
  }

  private patient = (uuid: string) => read<ShellProfile | undefined>(this.records.getPatientByUuid(uuid, this.key))

  private readonly operations: { readonly [K in WriteOperation]: AtOnce<K> } = {
    createPatient: profile => this.createPatient(profile),
    insertEncounterData: encounter => this.encounters.insert(encounter),
    insertVisitData: visit => this.insertVisitData(visit),
    insertLabOrderResults: (uuid, results) => read(this.records.insertLabOrderResults(uuid, json(results))),
    insertConceptAndUpdateHierarchy: (data, parents) =>
      this.shell.AndroidConceptDbService.insertConceptAndUpdateHierarchy(json(data), parents ? json(parents) : null),
    insertForm: form => this.shell.AndroidFormDbService.insertForm(json(form)),
    insertAddressHierarchy: entry => read(this.records.insertAddressHierarchy(json(entry))),
    insertMarker: (name, eventUuid, filters) => {
      // The first download ends with this marker. From then on other windows register patients too.
      if (name === 'patient') this.wasEmpty = undefined
      return insertMarker(this.records, name, eventUuid, filters)
    },
    postponeObject: object => this.setPostponed([...this.postponedBut(object.url), object]),
    forgetPostponedObject: url => this.setPostponed(this.postponedBut(url)),
  }

  private postponedBut = (url: string) => this.getPostponedObjects().filter(each => each.url !== url)

  private setPostponed(objects: readonly PostponedObject[]): void {
    setNotes(this.records, POSTPONED, objects)
  }

  private createPatient(profile: PatientProfile): { readonly data: PatientProfile | undefined } {
    const { uuid, voided } = profile.patient
    if (voided) {
      this.unfinished.dropPatient(uuid)
      // The shell takes no notice of a voided patient.
      this.records.deletePatientData(uuid)
      return { data: undefined }
    }
    const before = this.patientBefore(uuid)
    const record = forShell(profile, before)
    const isNewInRows = before && !holdsSameRows(before, record)
    return { data: fromShell(isNewInRows ? this.replace(before, record) : this.create(record)) }
  }

  private create = (record: ShellProfile) => read<{ data: ShellProfile }>(this.records.createPatient(json(record))).data

  private replace(before: ShellProfile, record: ShellProfile): ShellProfile {
    return this.unfinished.during([before], () => {
      // First while the earlier one still stands: the shell may refuse this one.
      const taken = this.create(record)
      // What the earlier one alone held stays until the patient is deleted.
      if (succeeds(() => this.records.deletePatientData(record.patient.uuid))) return this.create(record)
      // It is saved, and only what is left of the earlier one waits for the next screen.
      this.unfinished.leave(before)
      return taken
    })
  }

  /** To look for each patient would make a first download half as long again, and there is none yet. */
  private patientBefore(uuid: string): ShellProfile | undefined {
    this.wasEmpty ??= !getMarker(this.records, 'patient')?.lastReadEventUuid && !hasPatients(this.records)
    const isNew = this.wasEmpty && !this.written.has(uuid)
    this.written.add(uuid)
    return isNew ? undefined : this.patient(uuid)
  }

  private insertVisitData(visit: VisitRecord): unknown {
    const waiting = this.encounters.waitingFor(visit).map(encounterUuid => ({ encounterUuid }))
    return this.unfinished.during(waiting, () => {
      const answer = read(this.records.insertVisitData(json(visit), this.key))
      for (const { encounterUuid } of waiting) this.encounters.complete(encounterUuid)
      return answer
    })
  }
}
