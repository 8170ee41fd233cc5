import { readOwnItem, writeOwnItem } from './ownItem'
import type { Pull } from './pullServices'

/** A file of prepared patients, and the last event that it covers. */
export interface FileEnd {
  readonly name: string
  readonly lastReadEventUuid: string | null
}

const NAMES = 'synced'
const ENDS = 'syncedFileEnds'

/** The files of prepared patients that a database has in full. */
export class LoadedFiles {
  constructor(private readonly pull: Pull) {}

  has(name: string): boolean {
    return this.names.includes(name)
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

  endOf(name: string | undefined): string | null {
    return this.ends[name ?? ''] ?? null
  }

  isSame({ name, lastReadEventUuid }: FileEnd): boolean {
    return this.ends[name] === (lastReadEventUuid ?? null)
  }

  private get names(): readonly string[] {
    return readOwnItem<readonly string[]>(this.pull, NAMES) ?? []
  }

  private get ends(): Readonly<Record<string, string | null>> {
    return readOwnItem<Readonly<Record<string, string | null>>>(this.pull, ENDS) ?? {}
  }
}
