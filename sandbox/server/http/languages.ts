import type { MiddlewareHandler } from 'hono'
import { conceptByUuid } from '../hospital/dictionary'
import type { Hospital } from '../hospital/hospital'
import type { Environment } from './answers'

/** A concept's name in a language other than English: its English one, marked. */
export const nameIn = (language: string, name: string): string => `${name} (${language})`

const MARK = /(?:%20|\+| )(?:\(|%28)(?:fr|es|pt_BR)(?:\)|%29)/g

/** Names of units, ways to take a drug and the like, which stand in an order as texts, and in the settings as lists. */
const UNITS = new Set([
  ...['doseUnits', 'quantityUnits', 'durationUnits', 'dispensingUnits'],
  ...['route', 'routes', 'frequency', 'frequencies', 'dosingInstructions', 'orderAttributes'],
])

/** Rows of tables, by the names of concepts. */
const TABLES = new Set(['columns', 'drugs'])

type Members = Record<string, unknown>
const isRecord = (value: unknown): value is Members =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Answers in one language. A concept is told by its identifier, wherever it stands. */
class Translator {
  constructor(private readonly language: string) {}

  translate = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(this.translate)
    if (!isRecord(value)) return value
    const members = Object.entries(value).map(([key, member]) => [key, this.member(key, member)])
    const record = Object.fromEntries(members)
    return conceptByUuid(String(value.uuid)) ? this.concept(record) : record
  }

  private member(key: string, value: unknown): unknown {
    if (UNITS.has(key) && typeof value === 'string' && value) return nameIn(this.language, value)
    if (UNITS.has(key) && Array.isArray(value)) return value.map(each => this.named(each as Members))
    if (key === 'diagnosisStatusConcept' && isRecord(value)) return this.named(value)
    if (TABLES.has(key) && isRecord(value))
      return Object.fromEntries(
        Object.entries(value).map(([name, cell]) => [nameIn(this.language, name), this.translate(cell)]),
      )
    return this.translate(value)
  }

  /** Each of the texts that the record has. */
  private named(record: Members): Members {
    const texts = ['name', 'shortName', 'display', 'displayString'].filter(key => typeof record[key] === 'string')
    return { ...record, ...Object.fromEntries(texts.map(key => [key, nameIn(this.language, String(record[key]))])) }
  }

  private concept(record: Members): Members {
    const own = (name: Members) => ({
      ...this.named(name),
      ...('locale' in name && { locale: this.language }),
    })
    return {
      ...this.named(record),
      ...(isRecord(record.name) && { name: own(record.name) }),
      // Those of all languages, in no fixed order.
      ...(Array.isArray(record.names) && { names: [...record.names.map(own), ...record.names] }),
    }
  }
}

/**
 * Tells the names of concepts in the language of who asks, which the login has written down with the user. The server
 * finds a concept by its name in any language.
 */
export const inUsersLanguage =
  ({ habits }: Hospital): MiddlewareHandler<Environment> =>
  async (request, next) => {
    const language = request.get('user')?.userProperties.defaultLocale ?? 'en'
    if (!habits.answersInUsersLanguage || language === 'en') return next()
    const { raw } = request.req
    const body = raw.body ? (await request.req.text()).replace(MARK, '') : undefined
    request.req.raw = new Request(raw.url.replace(MARK, ''), { method: raw.method, headers: raw.headers, body })
    request.req.bodyCache = {}
    await next()
    const { res } = request
    if (!res.headers.get('Content-Type')?.includes('json')) return
    const text = await res.text()
    // Settings are answered as bare text under the same type.
    const isData = /^[[{]/.test(text)
    request.res = new Response(
      isData ? JSON.stringify(new Translator(language).translate(JSON.parse(text))) : text,
      res,
    )
  }
