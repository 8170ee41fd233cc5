import type { DragSource } from '../contracts'

/** The entry of the drag data that holds the JSON text of one control definition. */
export const PAYLOAD = 'data'

interface Drag {
  /** What is dragged, with all that it holds. */
  readonly element: Element
  /** None for an entry of the palette. */
  readonly source: DragSource | undefined
  /** A cell has placed a copy. That the browser tells of a drop means nothing: a refused one has an effect too. */
  isPlaced: boolean
}

/** A page has one drag at a time, whichever of its grids are in it. One from outside the page is not known here. */
export const dragging: { current?: Drag } = {}
