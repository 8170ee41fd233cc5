import { DateUtil } from '../../../util/dates/dateUtil'
import { readOwnItem, writeOwnItem } from './ownItem'
import type { Pull } from './pullServices'

interface Absence {
  /** When the server first didn't have the object. */
  readonly since: number
  /** When it was last asked for it. */
  readonly asked: number
}

const STORED = 'absentObjects'

/**
 * The objects that the server doesn't have, by path. One that was deleted for good would be asked for at every run, and
 * there are ever more of them; one whose module is switched off must come soon afterwards. So after a week an object is
 * asked for once a day.
 */
export class Absences {
  private readonly now: number
  private readonly known: Map<string, Absence>

  constructor(private readonly pull: Pull) {
    this.now = pull.services.clock.now().getTime()
    this.known = new Map(Object.entries(readOwnItem<Record<string, Absence>>(pull, STORED) ?? {}))
  }

  isAtRest(url: string): boolean {
    const { now } = this
    const { since = now, asked = now } = this.known.get(url) ?? {}
    // A clock that was set back delays nothing.
    return DateUtil.diffInDays(since, now) >= 7 && DateUtil.diffInDays(asked, now) === 0
  }

  note(url: string, isAbsent: boolean): void {
    if (isAbsent) this.known.set(url, { since: this.known.get(url)?.since ?? this.now, asked: this.now })
    else this.known.delete(url)
  }

  keep(): void {
    writeOwnItem(this.pull, STORED, Object.fromEntries(this.known))
  }
}
