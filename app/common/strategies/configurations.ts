type Configurations = Readonly<Record<string, unknown>>

/** Fetches each configuration once on a page, unless that fails, and answers all that the page has asked for so far. */
export class FetchedConfigurations {
  private readonly fetches = new Map<string, Promise<void>>()
  private readonly answer: Record<string, unknown> = {}

  constructor(private readonly fetch: (name: string) => Promise<unknown>) {}

  /** Fails when one of the names could not be fetched; the others stay. */
  async getConfigurations(names: readonly string[]): Promise<Configurations> {
    await Promise.all(names.map(name => this.fetches.get(name) ?? this.begin(name)))
    return this.answer
  }

  private begin(name: string): Promise<void> {
    const fetch = this.fetch(name).then(data => {
      this.answer[name] = data
    })
    this.fetches.set(name, fetch)
    // Whoever asks next tries anew: this may have failed in the background.
    fetch.catch(() => this.fetches.delete(name))
    return fetch
  }
}
