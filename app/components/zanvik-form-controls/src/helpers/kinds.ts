import type { Answer, ControlDefinition, ControlProperties } from '../contracts'

/** What is entered into a control: its concept's datatype, or for a complex one the handler, in small letters. */
export function kindOf({ concept }: Listed): string {
  const datatype = concept?.datatype?.toLowerCase() ?? ''
  return datatype === 'complex' ? (concept?.conceptHandler?.toLowerCase() ?? '') : datatype
}

/**
 * Whether several answers can be chosen, each of them an observation. Where a concept has none to choose from, the flag
 * is left from another one.
 */
export const takesSeveral = (control: ControlDefinition): boolean =>
  Boolean(control.properties.multiSelect) && (kindOf(control) === 'coded' || Boolean(control.concept?.answers?.length))

/** Whether a value is entered by keys, and passes through others on its way. */
export const isTyped = (control: ControlDefinition): boolean =>
  ['text', 'numeric', 'date', 'datetime'].includes(kindOf(control)) || Boolean(control.properties.autoComplete)

/** Settings that would spoil any other kind of control. */
const settingsOfKinds = { multiSelect: ['coded'], allowFutureDates: ['date', 'datetime'] }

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
  const own = foreign.length ? { ...control, properties: { ...properties, ...Object.fromEntries(foreign) } } : control
  if (kind !== 'coded' || !options || options.every(isCoded)) return own
  return { ...own, options: options.some(isCoded) ? options.filter(isCoded) : undefined }
}

/** What the server lists for a kind. */
const lists = { locationobshandler: '/ws/rest/v1/location', providerobshandler: '/ws/rest/v1/provider' }

interface Listed {
  readonly concept?: Pick<NonNullable<ControlDefinition['concept']>, 'datatype' | 'conceptHandler'>
  readonly properties?: Pick<Partial<ControlProperties>, 'URL'>
}

/**
 * Where the form has a control's entries from, unless that is left from a concept of the other kind: a location would be
 * saved as the provider with its number.
 */
export function listNamedFor({ concept, properties }: Listed): string | undefined {
  const kind = kindOf({ concept })
  const isOfOther = Object.entries(lists).some(([owner, list]) => owner !== kind && properties?.URL?.includes(list))
  return kind in lists && isOfOther ? undefined : properties?.URL
}

/** Where a control's entries are. Nothing for a kind that has no list. */
export function listAddressOf(control: Listed): string | undefined {
  const list = Object.entries(lists).find(([kind]) => kind === kindOf(control))?.[1]
  return list && (listNamedFor(control) || `/openmrs${list}?v=custom:(id,name,uuid)`)
}
