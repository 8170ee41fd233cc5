import { type Ref, useCallback, useImperativeHandle, useState } from 'react'
import { Constants } from '../../constants'
import { groupBy } from '../../helpers/groupBy'
import type { Draft, Location } from '../contracts'
import type { DropProps } from './CellDesigner'
import { Handles, positions } from './handles'
import { type Row, RowDesigner } from './RowDesigner'

export interface Grid {
  /** By row, column and identifier. A control without a concept is an empty entry, unless it is to be kept. */
  getControls(keepsUnbound?: boolean): (Draft | undefined)[]
}

export interface GridProps extends DropProps {
  /** Taken once: to show another definition, show a new grid. */
  readonly controls: Draft['controls']
  readonly minColumns?: number
  readonly minRows?: number
  readonly ref?: Ref<Grid>
}

const NONE: readonly Draft[] = []

/** The renderer reads numbers written as texts too. */
function placeOf({ properties }: Draft): Location | undefined {
  const [row = -1, column = -1] = [properties?.location?.row, properties?.location?.column].map(Number)
  return [row, column].every(at => Number.isInteger(at) && at >= 0) ? { row, column } : undefined
}

/** Every control gets a cell, or it would vanish on writing: one without a place gets a new row. */
function layOut(controls: Draft['controls'] = []) {
  const given = controls.filter(control => control !== undefined && control !== null)
  const places = given.flatMap(control => placeOf(control) ?? [])
  let usedRows = Math.max(0, ...places.map(({ row }) => row + 1))
  const placed = given.map(control => {
    const location = placeOf(control) ?? { row: usedRows++, column: 0 }
    return { ...control, properties: { ...control.properties, location } }
  })
  const rows = groupBy(placed, ({ properties }) => properties.location.row)
  return { rows, usedRows, usedColumns: Math.max(0, ...places.map(({ column }) => column + 1)) }
}

/** The canvas of a form, and the inside of each container. Below its last control there is always an empty row. */
export function GridDesigner(props: GridProps) {
  const { controls, minColumns = Constants.Grid.minColumns, minRows = Constants.Grid.minRows, ref, ...handedOn } = props
  const [{ rows, usedRows, usedColumns }] = useState(() => layOut(controls))
  const [rowCount, setRowCount] = useState(Math.max(minRows, usedRows && usedRows + 1))
  const [handles] = useState(() => new Handles<Row>())
  useImperativeHandle(ref, () => ({
    getControls: keepsUnbound => handles.inOrder().flatMap(row => row.getRowDefinition(keepsUnbound)),
  }))
  const grow = useCallback((position: number) => setRowCount(count => (position === count - 1 ? count + 1 : count)), [])
  return (
    <div className="grid">
      {positions(rowCount).map(position => (
        <RowDesigner
          key={position}
          {...handedOn}
          columns={Math.max(minColumns, usedColumns)}
          rowData={rows.get(position) ?? NONE}
          rowPosition={position}
          onChange={grow}
          ref={handles.refOf(position)}
        />
      ))}
    </div>
  )
}
