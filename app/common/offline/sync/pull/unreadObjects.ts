import type { Clock } from '../../../util/dates/clock'
import { DateUtil } from '../../../util/dates/dateUtil'
import { type OwnItems, readOwnItem, writeOwnItem } from './ownItem'

interface Unread {
  /** When the server first didn't have the object. Unset where it had it, and failed. */
  readonly absentSince?: number | undefined
  /** When it was last asked for it. */
  readonly asked: number
}

interface Source extends OwnItems {
  readonly services: OwnItems['services'] & { readonly clock: Clock }
}

const STORED = 'unreadObjects'

/** So many failures in a row are no odd records: the user lacks a right, or the server is in trouble. */
const MANY = 10
/** What is read at one address, but for its identifier, is of one kind. */
const kindOf = (path: string) => path.slice(0, path.lastIndexOf('/'))

/** What the device remembers from one download to the next of objects that the server didn't give, by their paths. */
export class UnreadObjects {
  /** The server has failed over an object as it did in an earlier download. */
  hasFailedAgain = false
  private readonly now: number
  private readonly known: Map<string, Unread>
  private readonly failedBefore: ReadonlySet<string>
  private readonly failedInRow = new Map<string, number>()

  constructor(private readonly source: Source) {
    this.now = source.services.clock.now().getTime()
    const known = Object.entries(readOwnItem<Record<string, Unread>>(source, STORED) ?? {})
    this.known = new Map(known)
    this.failedBefore = new Set(known.filter(([, { absentSince }]) => absentSince === undefined).map(([path]) => path))
  }

  /**
   * An object that was deleted for good would be asked for at every run, and there are ever more of them; one whose
   * module is switched off must come soon afterwards. So after a week an object is asked for once a day.
   */
  isAtRest(path: string): boolean {
    const { now } = this
    const { absentSince = now, asked = now } = this.known.get(path) ?? {}
    // A clock that was set back delays nothing.
    return DateUtil.diffInDays(absentSince, now) >= 7 && DateUtil.diffInDays(asked, now) === 0
  }

  /** The server gives none of the kind of an object. */
  hasFailedOverMany(path: string): boolean {
    return (this.failedInRow.get(kindOf(path)) ?? 0) >= MANY
  }

  /** @param status What the server has answered in place of the object, if it didn't give it. */
  note(path: string, status?: number): void {
    const { now: asked } = this
    const isFailure = status !== undefined && status !== 404
    this.failedInRow.set(kindOf(path), isFailure ? (this.failedInRow.get(kindOf(path)) ?? 0) + 1 : 0)
    if (status === 404) this.known.set(path, { absentSince: this.known.get(path)?.absentSince ?? asked, asked })
    else if (status) {
      this.known.set(path, { asked })
      this.hasFailedAgain ||= this.failedBefore.has(path)
    } else this.known.delete(path)
  }

  keep(): void {
    writeOwnItem(this.source, STORED, Object.fromEntries(this.known))
  }
}
