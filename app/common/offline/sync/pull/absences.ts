import type { Pull } from './pullServices'

interface Absence {
  /** When the server first didn't have the object. */
  readonly since: number
  /** When it was last asked for it. */
  readonly asked: number
}

type Stored = Readonly<Record<string, Readonly<Record<string, Absence>>>>
const STORED = 'absentObjects'

const DAY = 86_400_000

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
    this.known = new Map(Object.entries(this.stored[pull.database] ?? {}))
  }

  isAtRest(url: string): boolean {
    const { now } = this
    const { since = now, asked = now } = this.known.get(url) ?? {}
    // A clock that was set back delays nothing.
    return now - since > 7 * DAY && now >= asked && now - asked < DAY
  }

  note(url: string, isAbsent: boolean): void {
    if (isAbsent) this.known.set(url, { since: this.known.get(url)?.since ?? this.now, asked: this.now })
    else this.known.delete(url)
  }

  keep(): void {
    const { database, services } = this.pull
    services.offlineService.setItem(STORED, { ...this.stored, [database]: Object.fromEntries(this.known) })
  }

  private get stored(): Stored {
    return this.pull.services.offlineService.getItem<Stored>(STORED) ?? {}
  }
}
