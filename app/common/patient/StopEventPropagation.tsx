import type { ReactNode, SyntheticEvent } from 'react'

const handlers = {
  click: 'onClick',
  dblclick: 'onDoubleClick',
  keydown: 'onKeyDown',
  pointerdown: 'onPointerDown',
  touchstart: 'onTouchStart',
} as const

const stop = (event: SyntheticEvent) => event.stopPropagation()

/** Keeps an event to what is inside, such as the click on a link in a row that can be clicked itself. */
export function StopEventPropagation({ event, children }: { event: keyof typeof handlers; children: ReactNode }) {
  return <span {...{ [handlers[event]]: stop }}>{children}</span>
}
