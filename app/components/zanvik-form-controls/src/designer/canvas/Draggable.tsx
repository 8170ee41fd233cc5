import { Component, type DragEvent } from 'react'
import type { Draft, DragSource } from '../contracts'
import { markTarget } from './DropTarget'
import { dragging, PAYLOAD } from './drag'

interface DraggableProps {
  /** The cell that holds the control; an entry of a palette has none. */
  readonly parentRef?: DragSource
}

/**
 * What can be dragged onto a cell. Builders derive the entries of their palette and their view of a placed control from
 * it, and attach its handlers to a draggable element.
 */
export class Draggable<Props extends object = object> extends Component<Props & DraggableProps> {
  /** Gives what is sent in place of the dragged definition. */
  processDragStart(context: Partial<Draft>): Partial<Draft> {
    return context
  }

  onDragStart(context: Partial<Draft>) {
    return (event: DragEvent) => {
      // Not also a drag of the container around it.
      event.stopPropagation()
      // Text that is dragged out of an input is no control.
      if (event.target !== event.currentTarget) return
      event.dataTransfer.setData(PAYLOAD, JSON.stringify(this.processDragStart(context)))
      dragging.current = { element: event.currentTarget, source: this.props.parentRef, isPlaced: false }
    }
  }

  onDragEnd(context: Partial<Draft>) {
    return (event: DragEvent) => {
      event.stopPropagation()
      this.props.parentRef?.notifyMove(event, context as Draft)
      dragging.current = undefined
      markTarget(undefined)
    }
  }
}
