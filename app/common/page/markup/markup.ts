import type { ComponentType, ReactElement } from 'react'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Http } from '../http/http'
import type { Filters, Values } from './templates'

export interface WidgetOptions {
  /** Attributes that are taken as they are written. */
  readonly texts?: readonly string[]
  /** An element that has the name as an attribute gets the widget as its content. */
  readonly asAttribute?: boolean
  /** Path to the input without which the widget would know nothing, such as "patient.uuid". */
  readonly about?: string
  /** Attributes without which the widget would fail, or show nothing. */
  readonly needs?: readonly string[]
  /** By attribute, what is wrong with a value that it can't have; nothing when it is right. */
  readonly objections?: Readonly<Record<string, (value: unknown) => string | undefined>>
}

type Wrap = (value: string, element: ReactElement) => ReactElement

/** Configuration writes date patterns like "dd/MM/yyyy" or "EEE, d 'of' MMMM". */
const datePattern = (pattern: string) =>
  pattern.replace(/'([^']*)'|y+|d+|E+|a/g, (letters, literal?: string) => {
    if (literal !== undefined) return `[${literal}]`
    if (letters.startsWith('y')) return letters.length === 2 ? 'YY' : 'YYYY'
    if (letters.startsWith('E')) return letters.length > 3 ? 'dddd' : 'ddd'
    return letters.toUpperCase()
  })

const date = (value: DateValue, pattern = 'MMM d, y') =>
  value ? DateUtil.formatDateByPattern(value, datePattern(pattern)) : ''

/**
 * What the markup of the implementation's configuration may use on this page. The libraries that draw it come with
 * `drawing.tsx`, which no page needs at its start.
 */
export class Markup {
  readonly files: Pick<Http, 'get'>
  readonly filters: Filters = { date }
  readonly widgets = new Map<string, WidgetOptions & { readonly Widget: ComponentType<Values> }>()
  readonly wraps = new Map<string, Wrap>()
  /** What a value may have, by its path. Not each patient has all of it. */
  readonly fields = new Map<string, (name: string) => boolean>()
  /** By the path that leads to a value on other pages, the one that leads there on this. */
  readonly ownPaths = new Map<string, string>()

  constructor({ http }: { readonly http: Pick<Http, 'get'> }) {
    this.files = http
  }

  registerFilters(filters: Filters): void {
    Object.assign(this.filters, filters)
  }

  /** An element of this name becomes the component; attributes in the form `patient-uuid` its properties. */
  registerWidget<Inputs>(elementName: string, component: ComponentType<Inputs>, options: WidgetOptions = {}): void {
    const known = this.widgets.get(elementName)
    if (known && known.Widget !== component) throw new Error(`Two widgets are named "${elementName}".`)
    this.widgets.set(elementName, { ...options, Widget: component as ComponentType<Values> })
  }

  /** What `wrap` makes of an element or widget that has this attribute is drawn in its place. */
  registerAttribute(name: string, wrap: Wrap): void {
    this.wraps.set(name, wrap)
  }
}
