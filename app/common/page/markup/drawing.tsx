/** Turns the markup of the implementation's configuration into live parts of the page. */
import type { Element } from 'html-react-parser'
import { observer } from 'mobx-react-lite'
import { cloneElement, type ReactElement, type ReactNode, useEffect } from 'react'
import { diagnosticLog } from '../../util/diagnosticLog'
import { notePlaces } from '../../util/settingPlaces'
import { isIdentifier } from '../../util/text/identifiers'
import type { ConfigFaults } from '../configFaults'
import { NotShown } from '../load/Loaded'
import { SCREEN_FIRST } from '../routing/afterFirstScreen'
import { useServices } from '../screen'
import type { Markup, WidgetOptions } from './markup'
import { type DrawPlain, sleepingScript, toElements } from './markupElements'
import { misspeltIn } from './misspelt'
import { Templates, type Values, type Wants } from './templates'

/** What a template may read, and where it stands, which its faults tell. */
interface Source {
  readonly values: Values
  readonly file: string
}

const CUSTOM_SECTION = 'a custom section of dashboard.json or visit.json'

const camelCase = (name: string) => name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())

function valueAt(values: Values, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>(
      (holder, name) => (holder && typeof holder === 'object' ? Reflect.get(holder, name) : undefined),
      values,
    )
}

const namesRecord = (attribute: string) => attribute.endsWith('-uuid')

/**
 * A widget's attribute is JSON, a path into the values, or else a text: "{{ }}" has been filled in by now. A misspelt
 * path is no identifier.
 */
function inputOf(attribute: string, text: string, { values, file }: Source): unknown {
  try {
    const value: unknown = JSON.parse(text)
    if (value && typeof value === 'object') notePlaces(value, file)
    return value
  } catch {
    const path = text.trim()
    if (Object.hasOwn(values, path.split('.')[0] ?? '')) return valueAt(values, path)
    return namesRecord(attribute) && !isIdentifier(path) ? undefined : text
  }
}

/** In the place of a widget that would otherwise answer for nobody, or for more than was asked. */
function Unplaced({ reason, file }: { reason: string; file: string }) {
  const { configFaults } = useServices<{ configFaults: ConfigFaults }>()
  useEffect(() => configFaults.tell(reason, file), [configFaults, reason, file])
  return <NotShown state="failed" failed="PART_NOT_SHOWN_KEY" />
}

interface SpellingProps extends Source {
  markup: Markup
  wants: () => Wants
  /**
   * Milliseconds for which nothing must have been drawn anew: to read a template once more takes a tablet as long as to
   * draw it.
   */
  wait?: number
}

/** Draws nothing, and tells what a template misspells. */
function Spelling({ markup, wants, values, file, wait }: SpellingProps) {
  const { configFaults } = useServices<{ configFaults: ConfigFaults }>()
  const check = () => {
    try {
      for (const reason of misspeltIn(wants(), values, markup)) configFaults.tell(reason, file)
    } catch (failure) {
      // What is drawn is right without it, and a print must not fail for it.
      diagnosticLog('A template could not be checked', failure)
    }
  }
  useEffect(() => {
    if (!wait) return check()
    const timer = setTimeout(check, wait)
    return () => clearTimeout(timer)
  })
  return null
}

/** Why a widget can't be drawn. An attribute that names a record must lead to one. */
function objectionTo(
  name: string,
  attributes: Element['attribs'],
  inputs: Values,
  { about, needs, objections = {} }: WidgetOptions = {},
): string | undefined {
  const isMissing = (path: string) => (valueAt(inputs, path) ?? '') === ''
  const unfilled = Object.entries(attributes).find(([each]) => namesRecord(each) && isMissing(camelCase(each)))
  if (unfilled) return `There is no value for ${unfilled.join('="')}" of <${name}>`
  if (about && isMissing(about)) return `<${name}> names no patient`
  const lacking = needs?.find(each => !(each in attributes))
  if (lacking) return `<${name}> has no ${lacking}`
  const wrong = Object.entries(objections).flatMap(([attribute, objection]) => {
    const reason = attribute in attributes && objection(inputs[camelCase(attribute)])
    return reason ? `${reason}: ${attribute} of <${name}>` : []
  })
  return wrong[0]
}

function widgetOf({ widgets }: Markup, name: string, attributes: Element['attribs'], source: Source) {
  const known = widgets.get(name)
  if (!known) return undefined
  const { Widget, ...options } = known
  const inputs = Object.fromEntries(
    Object.entries(attributes).map(([input, text]) => [
      camelCase(input),
      options.texts?.includes(input) ? text : inputOf(input, text, source),
    ]),
  )
  const objection = objectionTo(name, attributes, inputs, options)
  return objection ? <Unplaced reason={objection} file={source.file} /> : <Widget {...inputs} />
}

/** Names with a hyphen are those of controls, which stand empty in the markup. */
const isUnknownControl = ({ widgets }: Markup, { name, children }: Element) =>
  name.includes('-') && !widgets.has(name) && !children.length

function drawElement(markup: Markup, element: Element, drawPlain: DrawPlain, source: Source): ReactElement {
  const { name, attribs } = element
  const widget = (widgetName: string) => widgetOf(markup, widgetName, attribs, source)
  if (isUnknownControl(markup, element)) return <Unplaced reason={`There is no control <${name}>`} file={source.file} />
  const inside = Object.keys(attribs).find(attribute => markup.widgets.get(attribute)?.asAttribute)
  const drawn = widget(name) ?? drawPlain(inside && widget(inside))
  return Object.entries(attribs).reduce((whole, [key, text]) => markup.wraps.get(key)?.(text, whole) ?? whole, drawn)
}

/** Draws a template against values. What it reads is observed, so inside an observer it stays live. */
export function drawMarkup(
  markup: Markup,
  template: string,
  values: Values,
  file = CUSTOM_SECTION,
  templates = new Templates(markup.files, markup.filters),
): ReactNode {
  const html = templates.fill(template, values, file)
  const met = new Map<string, number>()
  return toElements(html, (element, drawPlain) => {
    // Known by what it is, not by its place: a widget stays, and doesn't load again, when something appears before it.
    const kind = `${element.name} ${markup.widgets.has(element.name) ? JSON.stringify(element.attribs) : ''}`
    met.set(kind, (met.get(kind) ?? 0) + 1)
    return cloneElement(drawElement(markup, element, drawPlain, { values, file }), { key: `${kind} ${met.get(kind)}` })
  })
}

/** Brings a print layout and draws it. Its scripts stay in it, asleep. */
export async function drawLayout(markup: Markup, address: string, values: Values): Promise<ReactNode> {
  const templates = new Templates(markup.files, markup.filters)
  const drawn = toElements(await templates.fillLayout(address, values), (element, drawPlain) =>
    element.name === 'script'
      ? sleepingScript(element)
      : drawElement(markup, element, drawPlain, { values, file: address }),
  )
  return (
    <>
      {drawn}
      <Spelling markup={markup} wants={() => templates.wantsOfLayout(address)} values={values} file={address} />
    </>
  )
}

/** Configured markup inside a screen, drawn again whenever a value that it shows changes. */
export const CompileHtml = observer((props: Partial<Source> & { template?: string | null }) => {
  const { markup } = useServices<{ markup: Markup }>()
  const { values = {}, file = CUSTOM_SECTION } = props
  const template = props.template ?? ''
  const templates = new Templates(markup.files, markup.filters)
  const wants = () => templates.wantsOf(template)
  return (
    <>
      {drawMarkup(markup, template, values, file, templates)}
      <Spelling markup={markup} wants={wants} values={values} file={file} wait={SCREEN_FIRST} />
    </>
  )
})
