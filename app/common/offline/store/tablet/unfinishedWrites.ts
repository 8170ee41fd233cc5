import { diagnosticLog } from '../../../util/diagnosticLog'
import type { AndroidOfflineService } from './nativeObjects'
import { getNotes, setNotes } from './shellMarker'
import type { ShellProfile } from './storedPatient'

/** What stands half written if the page dies now, and can be made whole. */
export type Unfinished =
  /** Her record from before: it is deleted once the shell has taken the new one, which is then written anew. */
  | { readonly patient: ShellProfile['patient'] }
  /** The encounter is stored, but not each of its observations. */
  | { readonly encounterUuid: string }

const MARKER = 'unfinished'

/** Notes in a database what takes several calls of the shell, until it is done. */
export class UnfinishedWrites {
  private noted: readonly Unfinished[] = []

  constructor(
    private readonly shell: Pick<AndroidOfflineService, 'getMarker' | 'insertMarker'>,
    private readonly makeWhole: (note: Unfinished) => void,
  ) {}

  during<T>(notes: readonly Unfinished[], work: () => T): T {
    if (notes.length === 0) return work()
    this.note([...this.noted, ...notes])
    let isWhole = false
    try {
      const answer = work()
      isWhole = true
      return answer
    } finally {
      this.forget(notes.filter(note => isWhole || this.canBeMended(note)))
    }
  }

  /** Makes whole what an earlier page has left. */
  mendEarlier(): void {
    this.noted = getNotes<Unfinished>(this.shell, MARKER)
    this.forget(this.noted.filter(note => this.canBeMended(note)))
  }

  private canBeMended(note: Unfinished): boolean {
    try {
      this.makeWhole(note)
      return true
    } catch (failure) {
      diagnosticLog('What is half written is left to the next start', failure)
      return false
    }
  }

  private forget(whole: readonly Unfinished[]): void {
    if (whole.length === 0) return
    try {
      this.note(this.noted.filter(note => !whole.includes(note)))
    } catch (failure) {
      // The next start only writes it once more.
      diagnosticLog('What was written stays noted', failure)
    }
  }

  private note(notes: readonly Unfinished[]): void {
    setNotes(this.shell, MARKER, notes)
    this.noted = notes
  }
}
