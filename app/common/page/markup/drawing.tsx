/** Turns the markup of the implementation's configuration into live parts of the page. */
import type { Element } from 'html-react-parser'
import { observer } from 'mobx-react-lite'
import { cloneElement, type ReactElement, type ReactNode } from 'react'
import { useServices } from '../screen'
import type { Markup } from './markup'
import { type DrawPlain, sleepingScript, toElements } from './markupElements'
import { Templates, type Values } from './templates'

const camelCase = (name: string) => name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())

function valueAt(values: Values, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>(
      (holder, name) => (holder && typeof holder === 'object' ? Reflect.get(holder, name) : undefined),
      values,
    )
}

/** A widget's attribute is JSON or else a path into the values. */
function inputOf(text: string, values: Values): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return valueAt(values, text.trim())
  }
}

function widgetOf({ widgets }: Markup, name: string, attributes: Element['attribs'], values: Values) {
  const { Widget, texts } = widgets.get(name) ?? {}
  if (!Widget) return undefined
  const inputs = Object.entries(attributes).map(([input, text]) => [
    camelCase(input),
    texts?.includes(input) ? text : inputOf(text, values),
  ])
  return <Widget {...Object.fromEntries(inputs)} />
}

function drawElement(markup: Markup, { name, attribs }: Element, drawPlain: DrawPlain, values: Values): ReactElement {
  const widget = (widgetName: string) => widgetOf(markup, widgetName, attribs, values)
  const inside = Object.keys(attribs).find(attribute => markup.widgets.get(attribute)?.asAttribute)
  const drawn = widget(name) ?? drawPlain(inside && widget(inside))
  return Object.entries(attribs).reduce((whole, [key, text]) => markup.wraps.get(key)?.(text, whole) ?? whole, drawn)
}

/** Draws a template against values. What it reads is observed, so inside an observer it stays live. */
export function drawMarkup(markup: Markup, template: string, values: Values): ReactNode {
  const html = new Templates(markup.files, markup.filters).fill(template, values)
  const met = new Map<string, number>()
  return toElements(html, (element, drawPlain) => {
    // Known by what it is, not by its place: a widget stays, and doesn't load again, when something appears before it.
    const kind = `${element.name} ${markup.widgets.has(element.name) ? JSON.stringify(element.attribs) : ''}`
    met.set(kind, (met.get(kind) ?? 0) + 1)
    return cloneElement(drawElement(markup, element, drawPlain, values), { key: `${kind} ${met.get(kind)}` })
  })
}

/** Brings a print layout and draws it. Its scripts stay in it, asleep. */
export async function drawLayout(markup: Markup, address: string, values: Values): Promise<ReactNode> {
  const html = await new Templates(markup.files, markup.filters).fillLayout(address, values)
  return toElements(html, (element, drawPlain) =>
    element.name === 'script' ? sleepingScript(element) : drawElement(markup, element, drawPlain, values),
  )
}

/** Configured markup inside a screen, drawn again whenever a value that it shows changes. */
export const CompileHtml = observer(({ template, values }: { template: string | null | undefined; values: Values }) =>
  drawMarkup(useServices<{ markup: Markup }>().markup, template ?? '', values),
)
