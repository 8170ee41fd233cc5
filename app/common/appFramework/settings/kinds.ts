/**
 * What a setting may hold. From such descriptions a file is checked when it is read, and the tables of
 * `docs/configuration.md` are held against them.
 */
import { patternOf } from '../../util/text/patterns'

type Path = readonly string[]

/** @param part The record that must not be used without the setting. */
export type Report = (expected: string, path: Path, part?: Path) => void

export interface Kind {
  (value: unknown, report: Report, path: Path): void
  /** Of a record with certain keys. */
  readonly keys?: Readonly<Record<string, Kind>>
}

/** A description of every setting that a type names, and of no other. */
type KindsOf<T> = { readonly [K in keyof Required<T> as string extends K ? never : K]: Kind }

export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const kind =
  (expected: string, fits: (value: unknown) => boolean): Kind =>
  (value, report, path) => {
    if (!fits(value)) report(expected, path)
  }

export const anything: Kind = () => undefined
export const text = kind('A text', value => typeof value === 'string')
export const yesNo = kind('true or false', value => typeof value === 'boolean' || value === 0 || value === 1)
/** A text that holds a number will do. */
const isNumber = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && !Number.isNaN(Number(value)))
export const number = kind('A number', isNumber)
/** For what would keep a page busy without end beyond its bounds. */
export const wholeNumber = (from: number, to: number) =>
  kind(
    `A whole number from ${from} to ${to}`,
    value => isNumber(value) && Number.isInteger(Number(value)) && Number(value) >= from && Number(value) <= to,
  )
export const pattern = kind(
  'A pattern that can be read',
  value => typeof value === 'string' && patternOf(value) !== null,
)
export const oneOf = (...values: readonly string[]) =>
  kind(`One of ${values.map(value => `"${value}"`).join(', ')}`, value => values.includes(value as string))

/** As in a record, null takes a member away. */
export const listOf =
  (each: Kind): Kind =>
  (value, report, path) => {
    if (!Array.isArray(value)) return report('A list', path)
    for (const [place, member] of value.entries()) if (member !== null) each(member, report, [...path, String(place)])
  }

export const texts = listOf(text)

/** A record whose names are the hospital's own. Null takes a member away. */
export const byName =
  (each: Kind): Kind =>
  (value, report, path) => {
    if (!isRecord(value)) return report('A record', path)
    for (const [name, member] of Object.entries(value)) if (member !== null) each(member, report, [...path, name])
  }

/**
 * Keys that nothing reads may stand beside these.
 * @param needed Those that must be there.
 */
export function record<T extends object>(
  keys: KindsOf<T>,
  needed: readonly string[] = [],
): Kind & { readonly keys: KindsOf<T> } {
  const known: Readonly<Record<string, Kind>> = keys
  const check: Kind = (value, report, path) => {
    if (!isRecord(value)) return report('A record', path)
    for (const name of needed) if (value[name] == null) known[name]?.(undefined, report, [...path, name])
    for (const [name, member] of Object.entries(value))
      if (member !== null && Object.hasOwn(known, name)) known[name]?.(member, report, [...path, name])
  }
  return Object.assign(check, { keys })
}

export const either =
  (one: Kind, other: Kind): Kind =>
  (value, report, path) => {
    const slips: Path[] = []
    one(value, (_, slip) => slips.push(slip), path)
    if (slips.length) other(value, report, path)
  }

/** A list, or a record whose names mean nothing. */
export const listed = (each: Kind): Kind => {
  const [inList, inRecord] = [listOf(each), byName(each)]
  return (value, report, path) => (Array.isArray(value) ? inList : inRecord)(value, report, path)
}

/**
 * With a slip anywhere in it, all of it is left out: without the slip it would show something else than was meant.
 * @param looks Keys without which it shows the same.
 */
export const asWhole =
  (each: Kind, looks: readonly string[] = []): Kind =>
  (value, report, path) =>
    each(
      value,
      (expected, inner) => report(expected, inner, looks.includes(inner[path.length] ?? '') ? undefined : path),
      path,
    )
