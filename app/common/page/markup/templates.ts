import { type FS, Liquid, filters as ownFilters, type Template } from 'liquidjs'
import { BrokenFile } from '../../util/brokenFile'
import { isRecord } from '../http/answers'
import { failureStatus, type Http } from '../http/http'

export type Values = Readonly<Record<string, unknown>>

/** By the names that markup uses. What a filter is given there, no type can promise. */
export type Filters = Readonly<Record<string, (...values: never[]) => unknown>>

/** What a template asks for. */
export interface Wants {
  /** The names of each path into the values, such as "patient" and "name", up to a place in a list. */
  readonly paths: readonly (readonly string[])[]
  /** Of the template and of all that it includes. */
  readonly texts: readonly string[]
  /** What was to be written although nobody can read it. */
  readonly unreadable: ReadonlySet<unknown>
}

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

/** Of what is a record, people read one of these. */
const NAMES = ['display', 'displayString', 'value', 'shortName', 'name', 'description']

/**
 * A coded answer is a record, and a template may ask for it as it asks for a text. What has no name leaves a blank, and is
 * noted.
 */
function readable(value: unknown, unreadable: Set<unknown>): unknown {
  if (Array.isArray(value)) return value.map(each => readable(each, unreadable))
  const name = isRecord(value) ? NAMES.map(each => value[each]).find(each => each != null) : undefined
  if (name !== undefined) return readable(name, unreadable)
  if (!isRecord(value) || String(value) !== String({})) return value
  unreadable.add(value)
  return ''
}

const escapeText = ownFilters.escape as (this: unknown, value: unknown) => string

function onlyInLayouts(address: string): never {
  throw new Error(`Only a print layout can include another file, such as ${address}`)
}

/** Fills in the implementation's Liquid templates, with every value escaped and within limits of time and size. */
export class Templates {
  private readonly engine: Liquid
  /** Of a layout, by their addresses. */
  private readonly files = new Map<string, string>()
  private read: (address: string) => string = onlyInLayouts
  private readonly unreadable = new Set<unknown>()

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
    const { unreadable } = this
    /** Liquid calls it as one of its filters. */
    function outputEscape(this: unknown, value: unknown): string {
      return escapeText.call(this, readable(value, unreadable))
    }
    this.engine = new Liquid({ outputEscape, ownPropertyOnly: true, jsTruthy: true, fs, ...LIMITS })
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
    this.files.clear()
    while (this.files.size <= MOST.files) {
      const { html, missing } = this.tryLayout(address, values)
      if (missing === undefined) return html
      this.files.set(missing, await this.fetch(missing))
    }
    throw new BrokenFile('Too many files are included', address)
  }

  /** Of the template that was filled last. */
  wantsOf(template: string): Wants {
    const { unreadable } = this
    return { paths: this.pathsIn(this.engine.parse(template)), texts: [template], unreadable }
  }

  /** Of the layout that was filled last. A file that it includes may use what the others have named. */
  wantsOfLayout(address: string): Wants {
    this.read = file => this.files.get(file) ?? ''
    try {
      const { files, unreadable } = this
      return { paths: this.pathsIn(this.engine.parseFileSync(address)), texts: [...files.values()], unreadable }
    } finally {
      this.read = onlyInLayouts
    }
  }

  private pathsIn(template: Template[]): Wants['paths'] {
    const paths = this.engine.globalVariableSegmentsSync(template)
    return paths.map(path => {
      const end = path.findIndex(name => typeof name !== 'string')
      return (end < 0 ? path : path.slice(0, end)) as string[]
    })
  }

  private async fetch(address: string): Promise<string> {
    try {
      return (await this.http.get<string>(address, { asText: true, expected: [NOT_FOUND] })).data
    } catch (failure) {
      throw failureStatus(failure) === NOT_FOUND ? new BrokenFile('The file is missing', address) : failure
    }
  }

  private tryLayout(address: string, values: Values) {
    let missing: string | undefined
    this.read = file => {
      if (!this.files.has(file)) missing ??= file
      return this.files.get(file) ?? ''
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
