import type { Answer, ControlDefinition } from '../contracts'

/** What is entered into a control: its concept's datatype, or for a complex one the handler, in small letters. */
export function kindOf({ concept }: Pick<ControlDefinition, 'concept'>): string {
  const datatype = concept?.datatype?.toLowerCase() ?? ''
  return datatype === 'complex' ? (concept?.conceptHandler?.toLowerCase() ?? '') : datatype
}

/**
 * Whether several answers can be chosen, each of them an observation. Where a concept has none to choose from, the flag
 * is left from another one.
 */
export const takesSeveral = (control: ControlDefinition): boolean =>
  Boolean(control.properties.multiSelect) && (kindOf(control) === 'coded' || Boolean(control.concept?.answers?.length))

/** Settings that would spoil any other kind of control. */
const settingsOfKinds = { multiSelect: ['coded'], allowFutureDates: ['date', 'datetime'] }

/** What the server lists for a kind. An entry of another one's list would be saved under its number. */
const listsOfKinds = { locationobshandler: '/ws/rest/v1/location', providerobshandler: '/ws/rest/v1/provider' }

const isListOfOther = (kind: string, address = '') =>
  Object.entries(listsOfKinds).some(([owner, list]) => owner !== kind && address.includes(list))

const kinds = new Set([
  ...['text', 'numeric', 'date', 'datetime', 'coded', 'boolean'],
  ...['imageurlhandler', 'videourlhandler', 'locationobshandler', 'providerobshandler'],
])

const isCoded = ({ uuid }: Answer) => Boolean(uuid)

/**
 * A control without what it has kept from a concept of another kind: form builders bind another concept and leave the
 * rest. Whatever reads a definition may then take it at its word. A host's own kinds keep all that they are given.
 */
export function withoutLeftovers(control: ControlDefinition): ControlDefinition {
  const { properties, options } = control
  const kind = kindOf(control)
  if (!kinds.has(kind)) return control
  const foreign = Object.entries(settingsOfKinds).flatMap(([name, owners]) =>
    name in properties && !owners.includes(kind) ? [[name, undefined]] : [],
  )
  if (isListOfOther(kind, properties.URL)) foreign.push(['URL', undefined])
  const own = foreign.length ? { ...control, properties: { ...properties, ...Object.fromEntries(foreign) } } : control
  if (kind !== 'coded' || !options || options.every(isCoded)) return own
  return { ...own, options: options.some(isCoded) ? options.filter(isCoded) : undefined }
}
