import type { EncounterTransaction } from '../../../records/encounter'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { StoredEncounter } from '../localStore'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read } from './shellAnswers'
import { getNotes, setNotes } from './shellMarker'
import { observationsForShell } from './storedEncounter'
import type { ShellProfile } from './storedPatient'

/** What stands half written if the page dies now, and can be made whole. */
export type Unfinished =
  /** Her record from before: it is deleted first, and then written anew. */
  | { readonly patient: ShellProfile['patient'] }
  /** The encounter is stored, but not each of its observations. */
  | { readonly encounterUuid: string }

const MARKER = 'unfinished'

/** Writes the rows by which an encounter's observations are found, in place of those that are there. */
export function renewObservations(shell: AndroidOfflineService, key: string, encounter: EncounterTransaction): void {
  shell.deleteByEncounterUuid(key, encounter.encounterUuid)
  addObservations(shell, key, encounter)
}

export function addObservations(shell: AndroidOfflineService, key: string, encounter: EncounterTransaction): void {
  const { patientUuid, visitUuid } = encounter
  shell.insertObservationData(patientUuid, visitUuid ?? null, json(observationsForShell(encounter)), key)
}

/** Notes in a database what takes several calls of the shell, until it is done. */
export class UnfinishedWrites {
  /** What could not be made whole yet. */
  private left: readonly Unfinished[] = []

  constructor(
    private readonly shell: AndroidOfflineService,
    private readonly key: string,
  ) {}

  begin(notes: readonly Unfinished[]): void {
    if (notes.length > 0) this.note(notes)
  }

  /** What stays noted by mistake is only written once more. */
  end(notes: readonly Unfinished[]): void {
    if (notes.length === 0) return
    try {
      this.note([])
    } catch (failure) {
      diagnosticLog('What was being written stays noted', failure)
    }
  }

  /** Makes whole what broke off. What cannot be now is left to the next start. */
  mend(notes: readonly Unfinished[]): void {
    this.left = [...this.left, ...notes].filter(each => !this.isMended(each))
    this.end(notes)
  }

  mendEarlier(): void {
    this.mend(getNotes<Unfinished>(this.shell, MARKER))
  }

  private note(notes: readonly Unfinished[]): void {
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
    if (stored) renewObservations(this.shell, this.key, stored.encounter)
  }
}
