import { type MouseEvent, type ReactNode, useImperativeHandle, useRef } from 'react'
import { type Grid, GridDesigner, type GridProps } from '../canvas/GridDesigner'
import type { DesignerProps, Draft, DropFilter, LabelRecord } from '../contracts'
import { bindSet } from '../definitions/bindConcept'
import { LabelView, useLabel } from './LabelDesigner'
import { WithoutConcept } from './ObsControlDesigner'
import { AddMoreDesigner, DeleteButton } from './parts'

type GridSettings = Omit<GridProps, 'controls' | 'idGenerator' | 'wrapper'>

/** The caption and the inner grid of a container, which it writes together with `more`. */
function useContainer(
  { metadata, idGenerator, wrapper, setError, ref }: DesignerProps,
  settings: GridSettings,
  more?: Partial<Draft>,
) {
  const { id, label = { type: 'label', value: metadata.concept?.name ?? '' } } = metadata
  const caption = useLabel({ ...label, id })
  const grid = useRef<Grid>(null)
  useImperativeHandle(ref, () => ({
    getJsonDefinition: keepsUnbound =>
      grid.current
        ? { ...metadata, controls: grid.current.getControls(keepsUnbound), label: caption.written, ...more }
        : undefined,
  }))
  return {
    caption: <LabelView label={caption} />,
    grid: (
      <GridDesigner {...settings} {...{ idGenerator, wrapper, setError }} controls={metadata.controls} ref={grid} />
    ),
  }
}

const Frame = (props: { onClick: (event: MouseEvent) => void; children: ReactNode }) => (
  <fieldset className="form-builder-fieldset" {...props} />
)

/** The click of a section or table, which reaches no container around it. */
const selectAlone =
  ({ dispatch, onSelect, metadata }: DesignerProps) =>
  (event: MouseEvent) => {
    dispatch?.()
    event.stopPropagation()
    onSelect(event, metadata)
  }

const addMoreOf = ({ metadata }: DesignerProps) => Boolean(metadata.properties?.addMore) && <AddMoreDesigner />

/** A concept set. Its members are those of the set: nothing is dropped into it. */
export function ObsGroupControlDesigner(props: DesignerProps) {
  return props.metadata.concept ? <Group {...props} /> : <WithoutConcept {...props} text="Select ObsGroup Source" />
}

ObsGroupControlDesigner.injectConceptToMetadata = bindSet

function Group(props: DesignerProps) {
  const { caption, grid } = useContainer(props, { dragAllowed: false, minRows: 0, showDeleteButton: false })
  return (
    <Frame onClick={event => props.onSelect(event, props.metadata)}>
      {addMoreOf(props)}
      <DeleteButton {...props} />
      <legend>
        <strong>{caption}</strong>
      </legend>
      <div className="obsGroup-controls">{grid}</div>
    </Frame>
  )
}

export function SectionDesigner(props: DesignerProps) {
  const { caption, grid } = useContainer(props, { minRows: 2, showDeleteButton: true })
  return (
    <Frame onClick={selectAlone(props)}>
      <DeleteButton {...props} />
      {caption}
      {addMoreOf(props)}
      <div className="obsGroup-controls">{grid}</div>
    </Frame>
  )
}

const NO_OF_TABLE_COLUMNS = 2
const supportedControlTypes = ['obsControl']
const unsupportedProperties = ['addMore']

/** A cell of a table takes one observation control, which can't be repeated there. */
const handleControlDrop: DropFilter = (dropped, cell, successCallback) => {
  if (!supportedControlTypes.includes(dropped.type) || cell.length > 0) return
  // No builder offers the flag from now on, so nobody could clear it later.
  const cleared = dropped.properties?.addMore && { properties: { ...dropped.properties, addMore: false } }
  successCallback({ ...dropped, ...cleared, unsupportedProperties })
}

/** It has a key of its own, never that of the table's caption. */
function headerOf({ id, label, columnHeaders }: Draft, column: number): LabelRecord {
  const { value = `Column${column + 1}`, translationKey } = columnHeaders?.[column] ?? {}
  return { type: 'label', ...label, id, value, translationKey }
}

export function TableDesigner(props: DesignerProps) {
  const left = useLabel(headerOf(props.metadata, 0))
  const right = useLabel(headerOf(props.metadata, 1))
  const further = props.metadata.columnHeaders?.slice(NO_OF_TABLE_COLUMNS) ?? []
  const { caption, grid } = useContainer(
    props,
    { minColumns: NO_OF_TABLE_COLUMNS, minRows: 2, onControlDrop: handleControlDrop, showDeleteButton: true },
    { columnHeaders: [left.written, right.written, ...further] },
  )
  return (
    <Frame onClick={selectAlone(props)}>
      {caption}
      <DeleteButton {...props} />
      <div className="table-controls">
        <div className="header">
          <LabelView label={left} />
          <LabelView label={right} />
        </div>
        {grid}
      </div>
    </Frame>
  )
}

TableDesigner.handleControlDrop = handleControlDrop
