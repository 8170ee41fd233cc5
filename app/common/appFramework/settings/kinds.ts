/**
 * What a setting may hold. From such descriptions a file is checked when it is read, and the tables of
 * `docs/configuration.md` are held against them.
 */
import { isIdentifier } from '../../util/text/identifiers'
import { patternOf } from '../../util/text/patterns'
import { placesIn } from '../formatUrl'

type Path = readonly string[]

/** What a setting may name. The hospital keeps it elsewhere, so whether it is there is asked later. */
export type Named =
  | 'address column'
  | 'address field'
  | 'concept'
  | 'concept source'
  | 'concept spelt'
  | 'dispensing unit'
  | 'dose unit'
  | 'duration unit'
  | 'extension point'
  | 'field'
  | 'frequency'
  | 'icon'
  | 'kind of number'
  | 'level of the address'
  | 'name or person attribute'
  | 'one-letter text'
  | 'order type'
  | 'person attribute'
  | 'privilege'
  | 'program attribute'
  | 'route'
  | 'screen at'
  | 'source of numbers with the prefix'
  | 'value for'
  | 'visit type'

/** Hears what a file holds. */
interface Reader {
  /** @param part The record that must not be used without the setting. */
  slip(expected: string, path: Path, part?: Path): void
  name(what: Named, name: string, path: Path): void
  /** The text at the path holds this number. Used as a text it would be joined where it should be added. */
  number(meant: number, path: Path): void
  /** Nothing reads this key, but one that is meant by it. */
  unread(reason: string, path: Path): void
}

/** To listen for one thing alone. */
export const DEAF: Reader = {
  slip: () => undefined,
  name: () => undefined,
  number: () => undefined,
  unread: () => undefined,
}

export interface Kind {
  (value: unknown, reader: Reader, path: Path): void
  /** Of a record with certain keys. */
  readonly keys?: Readonly<Record<string, Kind>>
}

/** A description of every setting that a type names, and of no other. */
type KindsOf<T> = { readonly [K in keyof Required<T> as string extends K ? never : K]: Kind }

export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const kind =
  (expected: string, fits: (value: unknown) => boolean): Kind =>
  (value, reader, path) => {
    if (!fits(value)) reader.slip(expected, path)
  }

export const anything: Kind = () => undefined
export const text = kind('A text', value => typeof value === 'string')
export const yesNo = kind('true or false', value => typeof value === 'boolean' || value === 0 || value === 1)
/** A text that holds a number will do. */
export const numberLike =
  (expected: string, fits: (value: number) => boolean): Kind =>
  (value, reader, path) => {
    const meant = typeof value === 'string' && value.trim() ? Number(value) : value
    if (typeof meant !== 'number' || !Number.isFinite(meant) || !fits(meant)) reader.slip(expected, path)
    else if (meant !== value) reader.number(meant, path)
  }
export const number = numberLike('A number', () => true)
/** For what would keep a page busy without end beyond its bounds. */
export const wholeNumber = (from: number, to: number) =>
  numberLike(`A whole number from ${from} to ${to}`, value => Number.isInteger(value) && value >= from && value <= to)
export const pattern = kind(
  'A pattern that can be read',
  value => typeof value === 'string' && patternOf(value) !== null,
)
/** Of one record. For any other text the server finds none, which would read as nothing recorded. */
export const identifier = kind('An identifier', value => typeof value === 'string' && isIdentifier(value))
const choice = (values: readonly string[], fits: (value: unknown) => boolean) =>
  kind(`${values.length > 1 ? 'One of ' : ''}${values.map(value => `"${value}"`).join(', ')}`, fits)
export const oneOf = (...values: readonly string[]) => choice(values, value => values.includes(value as string))
/** Capitals don't matter. */
export const oneOfWords = (...values: readonly string[]) =>
  choice(values, value => values.some(each => each.toLowerCase() === String(value).toLowerCase()))
/** How many of something there may be; the server takes no larger number. */
export const count = wholeNumber(0, 2 ** 31 - 1)

/** An empty text names nothing. */
export const nameOf =
  (what: Named): Kind =>
  (value, reader, path) => {
    text(value, reader, path)
    if (typeof value === 'string' && value) reader.name(what, value, path)
  }

/** Leads to another page, or to a screen of this one. */
export const address: Kind = (value, reader, path) => {
  text(value, reader, path)
  if (typeof value === 'string' && value.startsWith('#/')) reader.name('screen at', value, path)
}
/** An address in which the app fills these places. */
export const addressWith =
  (...places: readonly string[]): Kind =>
  (value, reader, path) => {
    address(value, reader, path)
    for (const place of typeof value === 'string' ? placesIn(value) : [])
      if (!places.includes(place)) reader.name('value for', `{{${place}}}`, path)
  }

/** The key that opens something by the keyboard. */
export const shortcut = nameOf('one-letter text')

/** As in a record, null takes a member away. */
export const listOf =
  (each: Kind): Kind =>
  (value, reader, path) => {
    if (!Array.isArray(value)) return reader.slip('A list', path)
    for (const [place, member] of value.entries()) if (member !== null) each(member, reader, [...path, String(place)])
  }

export const texts = listOf(text)
export const namesOf =
  (what: Named): Kind =>
  (value, reader, path) => {
    texts(value, reader, path)
    for (const name of Array.isArray(value) ? value : []) if (typeof name === 'string') reader.name(what, name, path)
  }

/** A record whose names are the hospital's own. Null takes a member away. */
export const byName =
  (each: Kind): Kind =>
  (value, reader, path) => {
    if (!isRecord(value)) return reader.slip('A record', path)
    for (const [name, member] of Object.entries(value)) if (member !== null) each(member, reader, [...path, name])
  }

/** @param others Names in the record that are none of these. */
export const byNameOf =
  (what: Named, each: Kind, others: readonly string[] = []): Kind =>
  (value, reader, path) => {
    byName(each)(value, reader, path)
    if (!isRecord(value)) return
    for (const [name, member] of Object.entries(value))
      if (member !== null && !others.includes(name)) reader.name(what, name, path)
  }

/** Whether one letter makes the difference: more, less, another, or in the wrong place. Capitals don't matter. */
function isNearly(one: string, other: string): boolean {
  const [a, b] = [one.toLowerCase(), other.toLowerCase()]
  const shorter = Math.min(a.length, b.length)
  let [start, end] = [0, 0]
  while (start < shorter && a[start] === b[start]) start++
  while (end < shorter - start && a.at(-1 - end) === b.at(-1 - end)) end++
  const [left, right] = [a.slice(start, a.length - end), b.slice(start, b.length - end)]
  return Math.max(left.length, right.length) < 2 || (left.length === 2 && left === `${right[1]}${right[0]}`)
}

/** They stand in many a record, and mean something else in each. */
const EVERYWHERE = ['type', 'title', 'translationKey', 'label', 'display']

/** What somebody meant by a key that nothing reads, where that is plain. */
export function meantBy(name: string, known: Readonly<Record<string, Kind>>, held: object): string | undefined {
  const near = Object.keys(known).find(key => key.length > 4 && !(key in held) && isNearly(name, key))
  if (near) return `"${name}" is written "${near}"`
  if (EVERYWHERE.includes(name)) return undefined
  const holder = Object.keys(known).find(key => Object.hasOwn(known[key]?.keys ?? {}, name))
  return holder && `"${name}" belongs in "${holder}"`
}

/**
 * Keys that nothing reads may stand beside these. What is plainly meant by one is told.
 * @param needed Those that must be there.
 */
export function record<T extends object>(
  keys: KindsOf<T>,
  needed: readonly string[] = [],
): Kind & { readonly keys: KindsOf<T> } {
  const known: Readonly<Record<string, Kind>> = keys
  const check: Kind = (value, reader, path) => {
    if (!isRecord(value)) return reader.slip('A record', path)
    for (const name of needed) if (value[name] == null) known[name]?.(undefined, reader, [...path, name])
    for (const [name, member] of Object.entries(value)) {
      if (member === null) continue
      if (Object.hasOwn(known, name)) known[name]?.(member, reader, [...path, name])
      else {
        const reason = meantBy(name, known, value)
        if (reason) reader.unread(reason, path)
      }
    }
  }
  return Object.assign(check, { keys })
}

export const either =
  (one: Kind, other: Kind): Kind =>
  (value, reader, path) => {
    const slips: string[] = []
    one(value, { ...DEAF, slip: expected => slips.push(expected) }, path)
    const kind = slips.length ? other : one
    kind(value, reader, path)
  }

/** A list, or a record whose names mean nothing. */
export const listed = (each: Kind): Kind => {
  const [inList, inRecord] = [listOf(each), byName(each)]
  return (value, reader, path) => (Array.isArray(value) ? inList : inRecord)(value, reader, path)
}

/**
 * With a slip anywhere in it, all of it is left out: without the slip it would show something else than was meant.
 * @param apart Keys without which it shows the rest as it was meant.
 */
export const asWhole =
  (each: Kind, apart: readonly string[] = []): Kind =>
  (value, reader, path) =>
    each(
      value,
      {
        ...reader,
        slip: (expected, inner) =>
          reader.slip(expected, inner, apart.includes(inner[path.length] ?? '') ? undefined : path),
      },
      path,
    )
