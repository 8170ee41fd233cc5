import { memo, type Ref, useImperativeHandle, useState } from 'react'
import { Constants } from '../../constants'
import type { Draft } from '../contracts'
import { type Cell, CellDesigner, type DropProps } from './CellDesigner'
import { Handles, positions } from './handles'

export interface Row {
  getRowDefinition(keepsUnbound?: boolean): (Draft | undefined)[]
}

interface RowProps extends DropProps {
  readonly rowData: readonly Draft[]
  readonly rowPosition: number
  readonly columns?: number
  /** Something was dropped on this row, or typed in it. */
  readonly onChange: (rowPosition: number) => void
  readonly ref?: Ref<Row>
}

export const RowDesigner = memo(function RowDesigner(props: RowProps) {
  const { rowData, rowPosition, columns = Constants.Grid.defaultRowWidth, onChange, ref, ...handedOn } = props
  const [cells] = useState(() => new Handles<Cell>())
  useImperativeHandle(ref, () => ({
    getRowDefinition: keepsUnbound => cells.inOrder().flatMap(cell => cell.getCellDefinition(keepsUnbound)),
  }))
  const report = () => onChange(rowPosition)
  return (
    <div className={`form-builder-row row${rowPosition}`} onChange={report}>
      {positions(columns).map(column => (
        <CellDesigner
          key={column}
          {...handedOn}
          cellData={rowData.filter(({ properties }) => properties?.location?.column === column)}
          location={{ column, row: rowPosition }}
          onChange={report}
          ref={cells.refOf(column)}
        />
      ))}
    </div>
  )
})
