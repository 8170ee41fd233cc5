import { type DragEvent, type ReactNode, useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import type { Draft } from '../contracts'
import { dragging, PAYLOAD } from './drag'

type Mark = (isActive: boolean) => void

let marked: Mark | undefined

/** Of all targets of the page, at most the one under the pointer is active. */
export function markTarget(mark: Mark | undefined): void {
  if (marked !== mark) marked?.(false)
  marked = mark
  mark?.(true)
}

/** Nothing for a file, or for a text that was dragged in from elsewhere. */
function droppedDefinition({ dataTransfer }: DragEvent): Draft | undefined {
  try {
    const dropped: unknown = JSON.parse(dataTransfer.getData(PAYLOAD))
    return dropped instanceof Object && !Array.isArray(dropped) ? (dropped as Draft) : undefined
  } catch {
    return undefined
  }
}

interface DropTargetProps {
  readonly processDrop: (context: Draft) => void
  readonly children: ReactNode
}

/** The element of a cell. What happens to it doesn't happen to the cell that holds its grid. */
export function DropTarget({ processDrop, children }: DropTargetProps) {
  const [isActive, setActive] = useState(false)
  const onDragOver = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    markTarget(setActive)
  }
  const onDragLeave = (event: DragEvent) => {
    event.stopPropagation()
    const isStillInside = event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget)
    if (marked === setActive && !isStillInside) markTarget(undefined)
  }
  const onDrop = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    markTarget(undefined)
    const dropped = droppedDefinition(event)
    // A container that was dropped into itself would go with its original.
    if (dropped && !dragging.current?.element.contains(event.currentTarget)) processDrop(dropped)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: there is no role for what takes a drop.
    <div
      className={classNames('form-builder-column', isActive && 'active')}
      onDragEnter={onDragOver}
      {...{ onDragOver, onDragLeave, onDrop }}
    >
      {children}
    </div>
  )
}
