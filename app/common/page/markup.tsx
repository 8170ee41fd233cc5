import parse, { attributesToProps, type DOMNode, domToReact, type HTMLReactParserOptions } from 'html-react-parser'
import { Liquid } from 'liquidjs'
import { observer } from 'mobx-react-lite'
import { type ComponentType, createElement, Fragment, type ReactNode } from 'react'
import { DateUtil, type DateValue } from '../util/dateUtil'
import { useServices } from './screen'

type Values = Readonly<Record<string, unknown>>
type Filter = (value: unknown, ...settings: unknown[]) => unknown
type Element = Extract<DOMNode, { attribs: Record<string, string> }>

interface DrawOptions {
  /** For print layouts: scripts stay in the markup, asleep, for the print frame to wake. */
  readonly keepScripts?: boolean
}

/** The type that keeps a print layout's scripts from running in the page. */
export const SLEEPING_SCRIPT = 'text/x-print-script'

/** Never drawn in the page: they run code or change how the page reads its addresses. */
const BANNED = ['script', 'object', 'embed', 'applet', 'base', 'meta', 'iframe']

/** What stands in the place of a banned element: the parser keeps the original for anything that is no element. */
const NOTHING = createElement(Fragment)

const isElement = (node: DOMNode): node is Element => 'attribs' in node
const camelCase = (name: string) => name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())

function look(values: unknown, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>((holder, name) => (holder && typeof holder === 'object' && name in holder ? (holder as Values)[name] : undefined), values)
}

/** A widget's attribute is JSON or else a path into the values. */
function inputOf(text: string, values: Values): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return look(values, text.trim())
  }
}

/** Configuration writes date patterns like "dd/MM/yyyy" or "EEE, d 'of' MMMM". */
const datePattern = (pattern: string) =>
  pattern.replace(/'([^']*)'|y+|d+|E+|a/g, (letters, literal?: string) => {
    if (literal !== undefined) return `[${literal}]`
    if (letters.startsWith('E')) return letters.length > 3 ? 'dddd' : 'ddd'
    return letters.startsWith('a') ? 'A' : letters.toUpperCase()
  })

/** Turns the markup of the implementation's configuration into live parts of the page. */
export class Markup {
  private readonly engine = new Liquid({ outputEscape: 'escape', ownPropertyOnly: true, jsTruthy: true })
  private readonly widgets = new Map<string, ComponentType<Record<string, unknown>>>()

  constructor() {
    this.registerFilter('date', (value, pattern) => DateUtil.getDateTimeInSpecifiedFormat(value as DateValue, datePattern(String(pattern))))
  }

  registerFilter(name: string, filter: Filter): void {
    this.engine.registerFilter(name, filter)
  }

  /** An element of this name becomes the component; attributes in the form `patient-uuid` its properties. */
  registerWidget<Inputs>(elementName: string, component: ComponentType<Inputs>): void {
    this.widgets.set(elementName, component as ComponentType<Record<string, unknown>>)
  }

  /** Draws a template against values. What it reads is observed, so inside an observer it stays live. */
  draw(template: string | null | undefined, values: Values, { keepScripts = false }: DrawOptions = {}): ReactNode {
    if (!template) return null
    const html = this.engine.parseAndRenderSync(template, values) as string
    const options: HTMLReactParserOptions = {
      replace: node => {
        if (!isElement(node)) return undefined
        const Widget = this.widgets.get(node.name)
        if (Widget) return <Widget {...Object.fromEntries(Object.entries(node.attribs).map(([name, text]) => [camelCase(name), inputOf(text, values)]))} />
        if (node.name === 'script' && keepScripts)
          return <script {...attributesToProps({ ...node.attribs, type: SLEEPING_SCRIPT })}>{domToReact(node.children as DOMNode[])}</script>
        if (BANNED.includes(node.name)) return NOTHING
        for (const name of Object.keys(node.attribs)) if (/^on/i.test(name)) delete node.attribs[name]
        return undefined
      },
    }
    return parse(html, options)
  }
}

/** Configured markup inside a screen, drawn again whenever a value that it shows changes. */
export const ConfiguredMarkup = observer(({ template, values }: { template: string | null | undefined; values: Values }) =>
  useServices<{ markup: Markup }>().markup.draw(template, values),
)
