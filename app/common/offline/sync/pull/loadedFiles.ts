import type { Pull } from './pullServices'

/** A file of prepared patients, and the last event that it covers. */
export interface FileEnd {
  readonly name: string
  readonly lastReadEventUuid: string | null
}

type ByDatabase<T> = Readonly<Record<string, T>>
const NAMES = 'synced'
const ENDS = 'syncedFileEnds'

/** The files of prepared patients that a database has in full. */
export class LoadedFiles {
  constructor(private readonly pull: Pull) {}

  has(name: string): boolean {
    return this.names.includes(name)
  }

  add({ name, lastReadEventUuid }: FileEnd): void {
    this.write(ENDS, { ...this.ends, [name]: lastReadEventUuid ?? null })
    this.write(NAMES, [...this.names, name])
  }

  forget(names: readonly string[]): void {
    this.write(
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
    return this.read<readonly string[]>(NAMES) ?? []
  }

  private get ends(): Readonly<Record<string, string | null>> {
    return this.read<Readonly<Record<string, string | null>>>(ENDS) ?? {}
  }

  private read<T>(key: string): T | undefined {
    return this.pull.services.offlineService.getItem<ByDatabase<T>>(key)?.[this.pull.database]
  }

  private write(key: string, value: unknown): void {
    const { database, services } = this.pull
    services.offlineService.setItem(key, {
      ...services.offlineService.getItem<ByDatabase<unknown>>(key),
      [database]: value,
    })
  }
}
