import type { ComponentProps, DragEvent } from 'react'
import type { Draft, DragSource } from '../contracts'
import { markTarget } from './DropTarget'
import { dragging, PAYLOAD } from './drag'

interface DraggableProps<Context> extends ComponentProps<'div'> {
  readonly context: Context
  /** Gives what is sent in place of the context. */
  readonly processDragStart?: (context: Context) => Partial<Draft>
  /** The cell that holds the control; an entry of the palette has none. */
  readonly parentRef?: Context extends Draft ? DragSource : never
}

/** An entry of a builder's palette, or a placed control, that can be dragged onto a cell. */
export function Draggable<Context extends Partial<Draft>>(props: DraggableProps<Context>) {
  const { context, processDragStart, parentRef, ...attributes } = props
  const onDragStart = (event: DragEvent) => {
    // Not also a drag of the container around it.
    event.stopPropagation()
    // Text that is dragged out of an input is no control.
    if (event.target !== event.currentTarget) return
    event.dataTransfer.setData(PAYLOAD, JSON.stringify(processDragStart?.(context) ?? context))
    dragging.current = { element: event.currentTarget, source: parentRef, isPlaced: false }
  }
  const onDragEnd = (event: DragEvent) => {
    event.stopPropagation()
    parentRef?.notifyMove(event, context as Draft)
    dragging.current = undefined
    markTarget(undefined)
  }
  // biome-ignore lint/a11y/noStaticElementInteractions: there is no role for what is dragged.
  return <div {...attributes} draggable onDragStart={onDragStart} onDragEnd={onDragEnd} />
}
