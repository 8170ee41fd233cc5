import { Liquid } from 'liquidjs'
import type { Markup } from './markup'
import type { Values, Wants } from './templates'

type Known = Pick<Markup, 'fields' | 'filters'>

const isIn = (holder: unknown, name: string) => typeof holder === 'object' && holder !== null && name in holder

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

/** What a template names and nobody has. It leaves a blank there, and a wristband would have no name. */
export function misspeltIn({ paths, texts }: Wants, values: Values, { fields, filters }: Known): string[] {
  const isKnown = ([name = '', field]: readonly string[]) => {
    const known = fields.get(name)?.() ?? []
    return isIn(values, name) && (!field || !known.length || isIn(values[name], field) || known.includes(field))
  }
  return [
    ...paths.filter(path => !isKnown(path)).map(path => `There is no value "${path.join('.')}"`),
    ...texts.flatMap(text => unknownFilterIn(text, filters)).map(name => `There is no filter "${name}"`),
  ]
}
