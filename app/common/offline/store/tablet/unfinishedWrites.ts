import type { EncounterTransaction } from '../../../records/encounter'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { StoredEncounter } from '../localStore'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read } from './shellAnswers'
import { getNotes, setNotes } from './shellMarker'
import type { ShellProfile } from './storedPatient'

/** What stands half written if the page dies now, and can be made whole. */
export type Unfinished =
  /** Her record from before: it is deleted first, and then written anew. */
  | { readonly patient: ShellProfile['patient'] }
  /** The encounter is stored, but not each of its observations. */
  | { readonly encounterUuid: string }

/** Takes the place that the next write needs. */
interface Room {
  readonly room: string
}

const MARKER = 'unfinished'

/** Writes the rows by which an encounter's observations are found. */
export function writeObservations(shell: AndroidOfflineService, key: string, encounter: EncounterTransaction): void {
  const { encounterUuid, observations = [], patientUuid, visitUuid } = encounter
  shell.deleteByEncounterUuid(key, encounterUuid)
  const named = observations.map(observation => ({ ...observation, encounterUuid }))
  shell.insertObservationData(patientUuid, visitUuid ?? null, json(named), key)
}

/** Notes in a database what takes several calls of the shell, until it is done. */
export class UnfinishedWrites {
  /** What could not be made whole yet. */
  private left: readonly Unfinished[] = []

  constructor(
    private readonly shell: AndroidOfflineService,
    private readonly key: string,
  ) {}

  /** `record` is what has to find room before anything is begun. */
  begin(notes: readonly Unfinished[], record?: unknown): void {
    if (notes.length === 0) return
    // An encounter is stored twice: as a whole, and by its observations.
    if (record) this.note([...notes, { room: json(record).repeat(2) }])
    this.note(notes)
  }

  end(notes: readonly Unfinished[]): void {
    if (notes.length > 0) this.note([])
  }

  /** Makes whole what broke off. What cannot be now is left to the next start. */
  mend(notes: readonly Unfinished[]): void {
    this.left = [...this.left, ...notes].filter(each => !this.isMended(each))
    this.end(notes)
  }

  mendEarlier(): void {
    const notes = getNotes<Unfinished | Room>(this.shell, MARKER)
    this.mend(notes.flatMap(note => ('room' in note ? [] : note)))
  }

  private note(notes: readonly (Unfinished | Room)[]): void {
    setNotes(this.shell, MARKER, [...this.left, ...notes])
  }

  private isMended(note: Unfinished): boolean {
    try {
      if ('patient' in note) this.putBack(note.patient)
      else this.completeEncounter(note.encounterUuid)
      return true
    } catch (failure) {
      diagnosticLog('A record that was half written could not be made whole', failure)
      return false
    }
  }

  private putBack(patient: ShellProfile['patient']): void {
    if (!read(this.shell.getPatientByUuid(patient.uuid, this.key))) this.shell.createPatient(json({ patient }))
  }

  private completeEncounter(uuid: string): void {
    const stored = read<StoredEncounter | undefined>(this.shell.findEncounterByEncounterUuid(uuid, this.key))
    if (stored) writeObservations(this.shell, this.key, stored.encounter)
  }
}
