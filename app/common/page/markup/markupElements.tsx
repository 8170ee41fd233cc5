import parse, {
  attributesToProps,
  type DOMNode,
  domToReact,
  Element,
  type HTMLReactParserOptions,
} from 'html-react-parser'
import type { ReactElement, ReactNode } from 'react'

/** The type that keeps a print layout's scripts from running in the page. The print frame wakes them. */
export const SLEEPING_SCRIPT = 'text/x-print-script'

/** Never drawn: they run code, or would change the page itself. */
const BANNED = ['script', 'object', 'embed', 'applet', 'iframe', 'base', 'meta', 'title']
/** Of markup that is a whole document only the content is drawn. React would take these for the page's own. */
const UNWRAPPED = ['html', 'head', 'body']

const childrenOf = (element: Element) => element.children as DOMNode[]

/** A script that is `async` would be moved into the page's head. */
export function sleepingScript(script: Element): ReactElement {
  const { async: _, ...attributes } = script.attribs
  return (
    <script {...attributesToProps({ ...attributes, type: SLEEPING_SCRIPT })}>{domToReact(childrenOf(script))}</script>
  )
}

/** Draws markup without anything that runs. `replace` may put something else in the place of an element. */
export function toElements(html: string, replace?: (element: Element) => ReactElement | undefined): ReactNode {
  const options: HTMLReactParserOptions = {
    replace: node => {
      if (!(node instanceof Element)) return undefined
      const replaced = replace?.(node)
      if (replaced) return replaced
      // biome-ignore lint/complexity/noUselessFragments: the parser keeps the original for any answer that is no element.
      if (BANNED.includes(node.name)) return <></>
      if (UNWRAPPED.includes(node.name)) return <>{domToReact(childrenOf(node), options)}</>
      for (const name of Object.keys(node.attribs)) if (/^on/i.test(name)) delete node.attribs[name]
      return undefined
    },
  }
  return parse(html, options)
}
