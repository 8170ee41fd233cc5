/** The day in the past that new records are dated back to. */
export class RetrospectiveEntry {
  private date?: Date

  static createFrom(date: Date): RetrospectiveEntry {
    const entry = new RetrospectiveEntry()
    entry.encounterDate = date
    return entry
  }

  get encounterDate(): Date | undefined {
    return this.date
  }

  /** Without a date the entry keeps the one that it has. */
  set encounterDate(date: Date | null | undefined) {
    if (date) this.date = date
  }
}
