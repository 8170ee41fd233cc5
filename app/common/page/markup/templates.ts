import { type FS, Liquid } from 'liquidjs'
import { BrokenFile } from '../../util/brokenFile'
import { failureStatus, type Http } from '../http/http'

export type Values = Readonly<Record<string, unknown>>

/** By the names that markup uses. What a filter is given there, no type can promise. */
export type Filters = Readonly<Record<string, (...values: never[]) => unknown>>

/** Milliseconds of work, and the entries and characters that ranges and filters may make. */
const LIMITS = { renderLimit: 2000, memoryLimit: 10_000_000 }
/** What may come out, pictures given as data included. More would stop the page while it is drawn. */
const MOST = { characters: 10_000_000, tags: 50_000, files: 50 }

const NOT_FOUND = 404

function withinLimits(html: string): string {
  if (html.length > MOST.characters || html.split('<', MOST.tags + 1).length > MOST.tags)
    throw new Error('Markup of the configuration is too large to be drawn')
  return html
}

function onlyInLayouts(address: string): never {
  throw new Error(`Only a print layout can include another file, such as ${address}`)
}

/** Fills in the implementation's Liquid templates, with every value escaped and within limits of time and size. */
export class Templates {
  private readonly engine: Liquid
  private read: (address: string) => string = onlyInLayouts

  constructor(
    private readonly http: Pick<Http, 'get'>,
    filters: Filters,
  ) {
    const fs: FS = {
      resolve: (from, file) => new URL(file, new URL(from, document.baseURI)).href,
      dirname: address => address,
      sep: '/',
      exists: async () => true,
      existsSync: () => true,
      readFile: async address => this.read(address),
      readFileSync: address => this.read(address),
    }
    this.engine = new Liquid({ outputEscape: 'escape', ownPropertyOnly: true, jsTruthy: true, fs, ...LIMITS })
    for (const [name, filter] of Object.entries(filters))
      this.engine.registerFilter(name, filter as (...values: unknown[]) => unknown)
  }

  fill(template: string, values: Values, file: string): string {
    try {
      return withinLimits(this.engine.parseAndRenderSync(template, values))
    } catch (failure) {
      throw new BrokenFile(failure, file)
    }
  }

  /** A layout may include other files. It begins anew when one has come, so that waiting does not count as work. */
  async fillLayout(address: string, values: Values): Promise<string> {
    const files = new Map<string, string>()
    while (files.size <= MOST.files) {
      const { html, missing } = this.tryLayout(address, values, files)
      if (missing === undefined) return html
      files.set(missing, await this.fetch(missing))
    }
    throw new BrokenFile('Too many files are included', address)
  }

  private async fetch(address: string): Promise<string> {
    try {
      return (await this.http.get<string>(address, { asText: true, expected: [NOT_FOUND] })).data
    } catch (failure) {
      throw failureStatus(failure) === NOT_FOUND ? new BrokenFile('The file is missing', address) : failure
    }
  }

  private tryLayout(address: string, values: Values, files: ReadonlyMap<string, string>) {
    let missing: string | undefined
    this.read = file => {
      if (!files.has(file)) missing ??= file
      return files.get(file) ?? ''
    }
    try {
      return { html: withinLimits(this.engine.renderFileSync(address, values)), missing }
    } catch (failure) {
      throw new BrokenFile(failure, address)
    } finally {
      this.read = onlyInLayouts
    }
  }
}
