import parse, {
  attributesToProps,
  type DOMNode,
  domToReact,
  Element,
  type HTMLReactParserOptions,
} from 'html-react-parser'
import { createElement, Fragment, type ReactElement, type ReactNode } from 'react'
import { allowedAttributes, hasContent, isAllowed, SLEEPING_SCRIPT } from './allowedMarkup'

/** Draws an element as the markup has it, as far as it is allowed; with `content` in place of its own. */
export type DrawPlain = (content?: ReactNode) => ReactElement

const childrenOf = (element: Element) => element.children as DOMNode[]

const textOf = (element: Element) =>
  childrenOf(element)
    .map(child => (child.type === 'text' ? child.data : ''))
    .join('')

const propsOf = ({ name, attribs }: Element) => attributesToProps(allowedAttributes(name.toLowerCase(), attribs), name)

export const sleepingScript = (script: Element): ReactElement => (
  <script {...propsOf(script)} type={SLEEPING_SCRIPT}>
    {textOf(script)}
  </script>
)

function plain(element: Element, inside: () => ReactNode): ReactElement {
  const name = element.name.toLowerCase()
  if (!isAllowed(name, element.attribs)) return createElement(Fragment, null, hasContent(name) && inside())
  // Inside a drawing a style's text comes unescaped, and a print writes it out as markup once more.
  if (name === 'style') return <style {...propsOf(element)}>{textOf(element).replace(/<(?=[/a-z])/gi, '\\3c ')}</style>
  if (name === 'textarea') return <textarea {...propsOf(element)} defaultValue={textOf(element)} />
  return createElement(element.name, propsOf(element), inside())
}

/** Draws the allowed elements and attributes of markup, and nothing that runs. `draw` may do otherwise with some. */
export function toElements(
  html: string,
  draw: (element: Element, drawPlain: DrawPlain) => ReactElement = (_, drawPlain) => drawPlain(),
): ReactNode {
  const inside = (element: Element) => (element.children.length ? domToReact(childrenOf(element), options) : undefined)
  const options: HTMLReactParserOptions = {
    replace: node =>
      node instanceof Element ? draw(node, content => plain(node, () => content ?? inside(node))) : undefined,
  }
  return parse(html, options)
}
