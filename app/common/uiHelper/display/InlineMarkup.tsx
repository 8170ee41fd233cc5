import { createElement, type ReactNode } from 'react'

const INLINE = ['b', 'em', 'i', 'small', 'span', 'strong', 'sub', 'sup', 'u']
const NO_TEXT = ['script', 'style']

function drawn(node: Node): ReactNode[] {
  if (!(node instanceof Element)) return node instanceof Text ? [node.data] : []
  const content = NO_TEXT.includes(node.localName) ? [] : [...node.childNodes].flatMap(drawn)
  return INLINE.includes(node.localName) ? [createElement(node.localName, null, ...content)] : content
}

/** A configured text of a button, such as "<u>S</u>ave". Only its inline formatting is kept, without any attribute. */
export function InlineMarkup({ text }: { text: string }) {
  const content = /[<&]/.test(text) ? drawn(new DOMParser().parseFromString(text, 'text/html').body) : [text]
  return createElement('span', null, ...content)
}
