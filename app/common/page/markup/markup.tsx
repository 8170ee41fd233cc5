import type { Element } from 'html-react-parser'
import { observer } from 'mobx-react-lite'
import { type ComponentType, cloneElement, type ReactElement, type ReactNode } from 'react'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Http } from '../http/http'
import { useServices } from '../screen'
import { type DrawPlain, sleepingScript, toElements } from './markupElements'
import { type Filters, Templates, type Values } from './templates'

interface WidgetOptions {
  /** Attributes that are taken as they are written. */
  readonly texts?: readonly string[]
  /** An element that has the name as an attribute gets the widget as its content. */
  readonly asAttribute?: boolean
}

type Wrap = (value: string, element: ReactElement) => ReactElement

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

/** Configuration writes date patterns like "dd/MM/yyyy" or "EEE, d 'of' MMMM". */
const datePattern = (pattern: string) =>
  pattern.replace(/'([^']*)'|y+|d+|E+|a/g, (letters, literal?: string) => {
    if (literal !== undefined) return `[${literal}]`
    if (letters.startsWith('y')) return letters.length === 2 ? 'YY' : 'YYYY'
    if (letters.startsWith('E')) return letters.length > 3 ? 'dddd' : 'ddd'
    return letters.toUpperCase()
  })

const date = (value: DateValue, pattern = 'MMM d, y') =>
  value ? DateUtil.getDateTimeInSpecifiedFormat(value, datePattern(pattern)) : ''

/** Turns the markup of the implementation's configuration into live parts of the page. */
export class Markup {
  private readonly templates: Templates
  private readonly widgets = new Map<string, WidgetOptions & { readonly Widget: ComponentType<Values> }>()
  private readonly wraps = new Map<string, Wrap>()

  constructor({ http }: { readonly http: Pick<Http, 'get'> }) {
    this.templates = new Templates(http)
    this.registerFilters({ date })
  }

  registerFilters(filters: Filters): void {
    this.templates.registerFilters(filters)
  }

  /** An element of this name becomes the component; attributes in the form `patient-uuid` its properties. */
  registerWidget<Inputs>(elementName: string, component: ComponentType<Inputs>, options: WidgetOptions = {}): void {
    this.widgets.set(elementName, { ...options, Widget: component as ComponentType<Values> })
  }

  /** What `wrap` makes of an element or widget that has this attribute is drawn in its place. */
  registerAttribute(name: string, wrap: Wrap): void {
    this.wraps.set(name, wrap)
  }

  /** Draws a template against values. What it reads is observed, so inside an observer it stays live. */
  draw(template: string, values: Values): ReactNode {
    const html = this.templates.fill(template, values)
    const met = new Map<string, number>()
    return toElements(html, (element, drawPlain) => {
      // Known by what it is, not by its place: a widget stays, and doesn't load again, when something appears before
      // it.
      const kind = `${element.name} ${this.widgets.has(element.name) ? JSON.stringify(element.attribs) : ''}`
      met.set(kind, (met.get(kind) ?? 0) + 1)
      return cloneElement(this.drawElement(element, drawPlain, values), { key: `${kind} ${met.get(kind)}` })
    })
  }

  /** Brings a print layout and draws it. Its scripts stay in it, asleep. */
  async drawLayout(address: string, values: Values): Promise<ReactNode> {
    return toElements(await this.templates.fillLayout(address, values), (element, drawPlain) =>
      element.name === 'script' ? sleepingScript(element) : this.drawElement(element, drawPlain, values),
    )
  }

  private drawElement({ name, attribs }: Element, drawPlain: DrawPlain, values: Values): ReactElement {
    const inside = Object.keys(attribs).find(attribute => this.widgets.get(attribute)?.asAttribute)
    const drawn = this.widget(name, attribs, values) ?? drawPlain(inside && this.widget(inside, attribs, values))
    return Object.entries(attribs).reduce((whole, [key, text]) => this.wraps.get(key)?.(text, whole) ?? whole, drawn)
  }

  private widget(name: string, attributes: Element['attribs'], values: Values): ReactElement | undefined {
    const { Widget, texts } = this.widgets.get(name) ?? {}
    if (!Widget) return undefined
    const inputs = Object.entries(attributes).map(([input, text]) => [
      camelCase(input),
      texts?.includes(input) ? text : inputOf(text, values),
    ])
    return <Widget {...Object.fromEntries(inputs)} />
  }
}

/** Configured markup inside a screen, drawn again whenever a value that it shows changes. */
export const CompileHtml = observer(({ template, values }: { template: string | null | undefined; values: Values }) =>
  useServices<{ markup: Markup }>().markup.draw(template ?? '', values),
)
