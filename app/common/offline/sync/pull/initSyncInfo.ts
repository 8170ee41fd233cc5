import { model } from '../../../page/model'

interface CategoryProgress {
  readonly pendingEventsCount: number
  readonly savedEventsCount: number
}

/** How far the download of records has come, for the page that shows it. */
export class InitSyncInfo {
  /** A download has begun since the page was opened. */
  showSyncInfo = false
  categories: Readonly<Record<string, CategoryProgress>> = {}

  constructor() {
    model(this)
  }

  get savedEvents(): number {
    return Object.values(this.categories).reduce((sum, { savedEventsCount }) => sum + savedEventsCount, 0)
  }

  get totalEvents(): number {
    return Object.values(this.categories).reduce(
      (sum, { pendingEventsCount }) => sum + pendingEventsCount,
      this.savedEvents,
    )
  }

  begin(categories: readonly string[]): void {
    this.categories = Object.fromEntries(
      categories.map(category => [category, { pendingEventsCount: 0, savedEventsCount: 0 }]),
    )
    this.showSyncInfo = true
  }

  /** A negative count takes back what the server announced and did not bring. */
  expectMore(category: string, count: number): void {
    this.add(category, { pendingEventsCount: count, savedEventsCount: 0 })
  }

  saved(category: string, count: number): void {
    this.add(category, { pendingEventsCount: -count, savedEventsCount: count })
  }

  private add(category: string, more: CategoryProgress): void {
    const { pendingEventsCount = 0, savedEventsCount = 0 } = this.categories[category] ?? {}
    const progress = {
      pendingEventsCount: pendingEventsCount + more.pendingEventsCount,
      savedEventsCount: savedEventsCount + more.savedEventsCount,
    }
    this.categories = { ...this.categories, [category]: progress }
  }
}
