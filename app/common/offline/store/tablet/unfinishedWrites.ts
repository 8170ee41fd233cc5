import { diagnosticLog } from '../../../util/diagnosticLog'
import type { AndroidOfflineService } from './nativeObjects'
import { json } from './shellAnswers'
import { getNotes, setNotes } from './shellMarker'
import type { ShellProfile } from './storedPatient'

/** What stands half written if the page dies now, and can be made whole. */
export type Unfinished =
  /** Her record from before: it is deleted once the shell has taken the new one, which is then written anew. */
  | { readonly patient: ShellProfile['patient'] }
  /** The encounter is stored, but not each of its observations. */
  | { readonly encounterUuid: string }

const MARKER = 'unfinished'

/**
 * Notes in a database what takes several calls of the shell, until it is done. The notes are read anew each time: other
 * windows have theirs there too.
 */
export class UnfinishedWrites {
  /** What the work under way leaves to the next screen, although it counts as done. */
  private readonly left = new Set<string>()
  /** Nothing that this page knows of is half written. */
  isWhole = false

  constructor(
    private readonly shell: Pick<AndroidOfflineService, 'getMarker' | 'insertMarker'>,
    private readonly makeWhole: (note: Unfinished) => void,
  ) {}

  during<T>(notes: readonly Unfinished[], work: () => T): T {
    if (notes.length === 0) return work()
    setNotes(this.shell, MARKER, [...this.noted(), ...notes])
    let isDone = false
    try {
      const answer = work()
      isDone = true
      return answer
    } finally {
      const whole = notes.filter(note => !this.left.delete(json(note)) && (isDone || this.canBeMended(note)))
      if (whole.length < notes.length) this.isWhole = false
      this.forget(whole)
    }
  }

  /** Work that is noted is done but for what its note makes whole. */
  leave(note: Unfinished): void {
    this.left.add(json(note))
  }

  /** To be called before a patient is deleted, who would come back with the next screen. Fails as any write does. */
  dropPatient(uuid: string): void {
    const noted = this.noted()
    const left = noted.filter(note => !('patient' in note && note.patient.uuid === uuid))
    if (left.length < noted.length) setNotes(this.shell, MARKER, left)
  }

  /** Makes whole what was left. Of a patient's records the latest comes first, and so stays. */
  mendEarlier(): void {
    const notes = this.noted().toReversed()
    const whole = notes.filter(note => this.canBeMended(note))
    this.isWhole = whole.length === notes.length
    this.forget(whole)
  }

  private noted = () => getNotes<Unfinished>(this.shell, MARKER)

  private canBeMended(note: Unfinished): boolean {
    try {
      this.makeWhole(note)
      return true
    } catch (failure) {
      diagnosticLog('What is half written is left to the next screen', failure)
      return false
    }
  }

  private forget(whole: readonly Unfinished[]): void {
    if (whole.length === 0) return
    try {
      const left = [...this.noted()]
      for (const note of whole) {
        // Work within other work may have the same note, which then stands there twice.
        const place = left.findIndex(other => json(other) === json(note))
        if (place >= 0) left.splice(place, 1)
      }
      setNotes(this.shell, MARKER, left)
    } catch (failure) {
      // The next screen only writes it once more.
      diagnosticLog('What was written stays noted', failure)
    }
  }
}
