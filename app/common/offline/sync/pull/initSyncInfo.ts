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
    return this.sum(({ savedEventsCount }) => savedEventsCount)
  }

  get totalEvents(): number {
    return this.sum(({ savedEventsCount, pendingEventsCount }) => savedEventsCount + pendingEventsCount)
  }

  begin(categories: readonly string[]): void {
    this.categories = Object.fromEntries(categories.map(category => [category, { pendingEventsCount: 0, savedEventsCount: 0 }]))
    this.showSyncInfo = true
  }

  /** The server has told how many events are left; `read` of them are here already, stored or not. */
  expect(category: string, left: number, read: number): void {
    this.change(category, progress => ({ ...progress, pendingEventsCount: left + read - progress.savedEventsCount }))
  }

  expectMore(category: string, count: number): void {
    this.change(category, progress => ({ ...progress, pendingEventsCount: progress.pendingEventsCount + count }))
  }

  saved(category: string, count: number): void {
    this.change(category, ({ pendingEventsCount, savedEventsCount }) => ({
      pendingEventsCount: Math.max(0, pendingEventsCount - count),
      savedEventsCount: savedEventsCount + count,
    }))
  }

  private sum(part: (progress: CategoryProgress) => number): number {
    return Object.values(this.categories).reduce((total, progress) => total + part(progress), 0)
  }

  private change(category: string, next: (progress: CategoryProgress) => CategoryProgress): void {
    const progress = this.categories[category]
    if (progress) this.categories = { ...this.categories, [category]: next(progress) }
  }
}
