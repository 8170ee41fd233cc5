import { memo, type Ref, useImperativeHandle, useState } from 'react'
import type { CanvasProps, Draft, DragSource, DropFilter, Location, Wrapper, WrapperProps } from '../contracts'
import { DropTarget } from './DropTarget'
import { dragging } from './drag'
import { Handles } from './handles'

/** What a grid hands on to its cells. */
export interface DropProps extends CanvasProps {
  /** False refuses every drop. */
  readonly dragAllowed?: boolean
  readonly onControlDrop?: DropFilter
}

export interface Cell {
  getCellDefinition(keepsUnbound?: boolean): (Draft | undefined)[]
  /** Empties the cell. What a wrapper gets under this name removes its own control only. */
  deleteControl(): void
}

interface CellProps extends DropProps {
  /** Taken once: from then on the cell owns its list. */
  readonly cellData: readonly Draft[]
  readonly location: Location
  readonly onChange: () => void
  readonly ref?: Ref<Cell>
}

interface Entry {
  readonly key: number
  readonly metadata: Draft
  readonly deleteControl: () => void
}

let lastKey = 0

/** The controls of a cell, with what takes one away again. */
function useEntries(cellData: readonly Draft[]) {
  const entryOf = (metadata: Draft): Entry => {
    const key = ++lastKey
    return { key, metadata, deleteControl: () => setEntries(now => now.filter(entry => entry.key !== key)) }
  }
  const [entries, setEntries] = useState(() => cellData.map(entryOf))
  const [source] = useState<DragSource>({
    notifyMove(_, { id }) {
      if (dragging.current?.isPlaced) setEntries(now => now.filter(({ metadata }) => metadata.id !== id))
    },
  })
  const add = (metadata: Draft) => {
    const entry = entryOf(metadata)
    setEntries(now => [...now, entry])
  }
  return { entries, source, add, clear: () => setEntries([]) }
}

const Wrapped = memo((props: WrapperProps) => <props.wrapper {...props} />)

/** One place on the canvas. It takes what is dropped on it, and shows each of its controls in the builder's wrapper. */
export function CellDesigner({ cellData, location, onChange, dragAllowed, onControlDrop, ref, ...canvas }: CellProps) {
  const { entries, source, add, clear } = useEntries(cellData)
  const [childControls] = useState(() => new Handles<Wrapper>())
  useImperativeHandle(ref, () => ({
    getCellDefinition: keepsUnbound =>
      entries
        .toSorted((one, other) => Number(one.metadata.id) - Number(other.metadata.id))
        .flatMap(({ key }) => childControls.get(key)?.getWrappedInstance() ?? [])
        .map(view => view.getJsonDefinition(keepsUnbound)),
    deleteControl: clear,
  }))

  const accept = (placed: Draft) => {
    const drag = dragging.current
    if (dragAllowed === false || drag?.source === source) return
    if (drag) drag.isPlaced = true
    add({ ...placed, properties: { ...placed.properties, location: { ...location } } })
    onChange()
  }
  const processDrop = (dropped: Draft) =>
    onControlDrop
      ? onControlDrop(
          dropped,
          entries.map(({ metadata }) => metadata),
          accept,
        )
      : accept(dropped)
  return (
    <DropTarget processDrop={processDrop}>
      {entries.length === 0 && <div className="cell" />}
      {entries.map(({ key, ...entry }) => (
        <Wrapped key={key} {...canvas} {...entry} parentRef={source} ref={childControls.refOf(key)} />
      ))}
    </DropTarget>
  )
}
