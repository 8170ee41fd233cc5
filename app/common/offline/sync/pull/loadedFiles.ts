import { type OwnItems, readOwnItem, writeOwnItem } from './ownItem'
import type { Pull } from './pullServices'

/** A file of prepared patients, and the last event that it covers. */
export interface FileEnd {
  readonly name: string
  readonly lastReadEventUuid: string | null
}

const NAMES = 'synced'
const ENDS = 'syncedFileEnds'
const BEGINNINGS = 'syncedSince'

const FORMER_PLACE = 'patientsReadUpTo'

/** How far the log of the patients had been read before new filters set the marker back to the first event. */
export const formerPlace = (items: OwnItems) => readOwnItem<string | null>(items, FORMER_PLACE)
export const keepFormerPlace = (items: OwnItems, eventUuid: string | null): void =>
  writeOwnItem(items, FORMER_PLACE, eventUuid)

/** To be called when a download begins. Answers whether an earlier one has begun to fill the database, with files or not. */
export function noteDownload(items: OwnItems): boolean {
  const isKnown = readOwnItem<readonly string[]>(items, NAMES) !== undefined
  if (!isKnown) writeOwnItem(items, NAMES, [])
  return isKnown
}

/** From a finished download on, the marker alone says from where the log is to be read. */
export function forgetBeginnings(pull: Pull): void {
  writeOwnItem(pull, BEGINNINGS, {})
  keepFormerPlace(pull, null)
}

/** The files of prepared patients that a database has in full, and where those of one filter began. */
export class LoadedFiles {
  constructor(
    private readonly pull: Pull,
    private readonly filter: string,
  ) {}

  has(name: string): boolean {
    return this.names.includes(name)
  }

  /** To be called before anything of a file is stored. */
  begin({ lastReadEventUuid }: FileEnd): void {
    if (this.beginning === undefined)
      writeOwnItem(this.pull, BEGINNINGS, { ...this.beginnings, [this.filter]: lastReadEventUuid ?? null })
  }

  add({ name, lastReadEventUuid }: FileEnd): void {
    writeOwnItem(this.pull, ENDS, { ...this.ends, [name]: lastReadEventUuid ?? null })
    writeOwnItem(this.pull, NAMES, [...this.names, name])
  }

  forget(names: readonly string[]): void {
    writeOwnItem(
      this.pull,
      NAMES,
      this.names.filter(name => !names.includes(name)),
    )
  }

  /**
   * The event from which on the log tells what the device still lacks. Whoever was deleted between two preparations of the
   * files is missing in the later ones, and would stay on the device.
   */
  endOf([first, ...others]: readonly string[], isOutdated: boolean): string | null {
    if (!first) return null
    const { beginning, ends } = this
    const firstEnd = ends[first] ?? null
    if (beginning !== undefined && beginning !== firstEnd) return beginning
    // With a server that never stops preparing them, the log has to bring what has changed since.
    return isOutdated ? firstEnd : (ends[others.at(-1) ?? first] ?? null)
  }

  isSame({ name, lastReadEventUuid }: FileEnd): boolean {
    return this.ends[name] === (lastReadEventUuid ?? null)
  }

  private get beginning(): string | null | undefined {
    return this.beginnings[this.filter]
  }

  private get beginnings(): Readonly<Record<string, string | null>> {
    return readOwnItem<Readonly<Record<string, string | null>>>(this.pull, BEGINNINGS) ?? {}
  }

  private get names(): readonly string[] {
    return readOwnItem<readonly string[]>(this.pull, NAMES) ?? []
  }

  private get ends(): Readonly<Record<string, string | null>> {
    return readOwnItem<Readonly<Record<string, string | null>>>(this.pull, ENDS) ?? {}
  }
}
