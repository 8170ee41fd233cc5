import { Liquid } from 'liquidjs'
import type { Markup } from './markup'
import type { Values, Wants } from './templates'

type Known = Pick<Markup, 'fields' | 'filters' | 'ownPaths'>

const isIn = (holder: unknown, name: string): holder is Values =>
  typeof holder === 'object' && holder !== null && name in holder

/** A number, a text or a date has no part that a template could show, only its size. */
const isPlain = (holder: unknown): boolean => holder != null && (typeof holder !== 'object' || holder instanceof Date)

/** Whether each name is one of what the names before it lead to. */
function isKnown(path: readonly string[], values: Values, fields: Markup['fields']): boolean {
  let holder: unknown = values
  return path.every((name, place) => {
    if (isPlain(holder)) return name === 'size'
    const isThere = isIn(holder, name)
    holder = isThere ? (holder as Values)[name] : undefined
    return isThere || (place > 0 && (fields.get(path.slice(0, place).join('.'))?.(name) ?? true))
  })
}

/** What is wrong with a path, if anything is. */
function slipIn(path: readonly string[], values: Values, unreadable: Wants['unreadable'], known: Known) {
  const name = path.join('.')
  const value = path.reduce<unknown>((holder, part) => (isIn(holder, part) ? holder[part] : undefined), values)
  if ([value].flat().some(each => unreadable.has(each))) return `"${name}" is no text: name one of its parts`
  const own = value === undefined && known.ownPaths.get(name)
  if (own) return `There is no value "${name}" here: write "${own}"`
  return isKnown(path, values, known.fields) ? undefined : `There is no value "${name}"`
}

function unknownFilterIn(template: string, filters: Markup['filters']): string[] {
  const engine = new Liquid({ strictFilters: true })
  for (const name of Object.keys(filters)) engine.registerFilter(name, () => '')
  try {
    engine.parse(template)
    return []
  } catch (failure) {
    return /undefined filter: (\w+)/.exec(String(failure))?.slice(1) ?? []
  }
}

/** What a template names and nobody has, or nobody can read. It leaves a blank there, and a wristband would have no name. */
export function misspeltIn({ paths, texts, unreadable }: Wants, values: Values, known: Known): string[] {
  return [
    ...paths.flatMap(path => slipIn(path, values, unreadable, known) ?? []),
    ...texts.flatMap(text => unknownFilterIn(text, known.filters)).map(name => `There is no filter "${name}"`),
  ]
}
