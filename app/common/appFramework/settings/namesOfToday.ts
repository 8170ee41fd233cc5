import type { OfflineService } from '../../offline/offlineService'
import type { Clock } from '../../util/dates/clock'

export interface NamesOfTodayServices {
  readonly clock: Clock
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem'>
}

interface Remembered {
  readonly day: string
  readonly names: readonly string[]
}

/** Names that were found today. Settings hold dozens, and each page would ask the server for them again. */
export class NamesOfToday {
  constructor(
    private readonly services: NamesOfTodayServices,
    /** Under which they are kept for the pages to come. */
    private readonly item: string,
  ) {}

  has(name: string): boolean {
    return this.names.includes(name)
  }

  hasInAnyCase(name: string): boolean {
    return this.names.some(each => each.toLowerCase() === name.toLowerCase())
  }

  add(name: string): void {
    if (this.has(name)) return
    this.services.offlineService.setItem(this.item, { day: this.today, names: [...this.names, name] })
  }

  private get today(): string {
    return this.services.clock.now().toDateString()
  }

  private get names(): readonly string[] {
    const last = this.services.offlineService.getItem<Remembered>(this.item)
    return last?.day === this.today ? last.names : []
  }
}
