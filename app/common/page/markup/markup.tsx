import type { Element } from 'html-react-parser'
import { type FS, Liquid } from 'liquidjs'
import { observer } from 'mobx-react-lite'
import type { ComponentType, ReactElement, ReactNode } from 'react'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Http } from '../http/http'
import { useServices } from '../screen'
import { sleepingScript, toElements } from './markupElements'

type Values = Readonly<Record<string, unknown>>

/** By the names that markup uses. What a filter is given there, no type can promise. */
type Filters = Readonly<Record<string, (...values: never[]) => unknown>>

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

/** Print layouts, and those that they include, are files with an address. A section of a screen cannot wait for one. */
function layoutFiles(http: Pick<Http, 'get'>): FS {
  return {
    resolve: (from, file) => new URL(file, new URL(from, document.baseURI)).href,
    dirname: address => address,
    sep: '/',
    exists: async () => true,
    readFile: async address => (await http.get<string>(address, { asText: true, patience: 30_000 })).data,
    existsSync: () => true,
    readFileSync: address => {
      throw new Error(`Only a print layout can include another file, such as ${address}`)
    },
  }
}

/** Turns the markup of the implementation's configuration into live parts of the page. */
export class Markup {
  private readonly engine: Liquid
  private readonly widgets = new Map<string, ComponentType<Values>>()

  constructor({ http }: { readonly http: Pick<Http, 'get'> }) {
    this.engine = new Liquid({ outputEscape: 'escape', ownPropertyOnly: true, jsTruthy: true, fs: layoutFiles(http) })
    this.registerFilters({ date })
  }

  registerFilters(filters: Filters): void {
    for (const [name, filter] of Object.entries(filters))
      this.engine.registerFilter(name, filter as (...values: unknown[]) => unknown)
  }

  /** An element of this name becomes the component; attributes in the form `patient-uuid` its properties. */
  registerWidget<Inputs>(elementName: string, component: ComponentType<Inputs>): void {
    this.widgets.set(elementName, component as ComponentType<Values>)
  }

  /** Draws a template against values. What it reads is observed, so inside an observer it stays live. */
  draw(template: string, values: Values): ReactNode {
    return toElements(this.engine.parseAndRenderSync(template, values), element => this.widgetFor(element, values))
  }

  /** Brings a print layout and draws it. Its scripts stay in it, asleep. */
  async drawLayout(address: string, values: Values): Promise<ReactNode> {
    const html = await this.engine.renderFile(address, values)
    return toElements(html, element =>
      element.name === 'script' ? sleepingScript(element) : this.widgetFor(element, values),
    )
  }

  private widgetFor({ name, attribs }: Element, values: Values): ReactElement | undefined {
    const Widget = this.widgets.get(name)
    return (
      Widget && (
        <Widget
          {...Object.fromEntries(
            Object.entries(attribs).map(([input, text]) => [camelCase(input), inputOf(text, values)]),
          )}
        />
      )
    )
  }
}

/** Configured markup inside a screen, drawn again whenever a value that it shows changes. */
export const CompileHtml = observer(({ template, values }: { template: string | null | undefined; values: Values }) =>
  useServices<{ markup: Markup }>().markup.draw(template ?? '', values),
)
