import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { singlePress } from '../../ui/singlePress'
import { zkConfirmClick } from '../../uiHelper/leaving/confirmations'
import { labelOf } from '../tree/nodeState'
import type { ObservationRow, TabularObservations } from '../tree/tabularObservations'
import { Description } from './Description'
import { type Placed, useFormView } from './formView'
import { keyOf } from './keyOf'

interface ConceptTableProps extends Placed<TabularObservations> {
  Cell: ComponentType<Placed>
}

const Row = observer(function Row({
  observation: table,
  row,
  Cell,
  hideAbnormalButton,
}: ConceptTableProps & { row: ObservationRow }) {
  const { form } = useFormView()
  const translate = useTranslate()
  const placed = { parent: row.obsGroup, showTitle: false, hideAbnormalButton }
  return (
    <tr>
      {table.columns.map(column => (
        <td key={column.uuid}>
          {row.cells
            .filter(({ concept }) => concept.uuid === column.uuid)
            .map(cell => (
              <Cell key={keyOf(cell)} observation={cell} {...placed} />
            ))}
        </td>
      ))}
      {table.canAddMore() && (
        <td className="concept-row-buttons">
          <Button
            kind="quiet"
            icon="fa-plus"
            disabled={table.disabled}
            onClick={singlePress(() => form.addRow(table, row))}
          >
            {translate('ADD_MORE_KEY')}
          </Button>
          <Button
            kind="quiet"
            danger
            className="concept-tool"
            icon="fa-times"
            aria-label={translate('OBS_REMOVE_ROW_KEY')}
            disabled={table.disabled}
            onClick={zkConfirmClick(() => form.removeRow(table, row), translate('REMOVE_CONFIRMATION_KEY'))}
          />
        </td>
      )}
    </tr>
  )
})

/** The groups of one concept, a row for each. */
export const ConceptTable = observer(function ConceptTable(props: ConceptTableProps) {
  const { label, columns, rows } = props.observation
  return (
    <div className="concept-table wide">
      <table>
        <caption>{label}</caption>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={column.uuid} scope="col">
                <div className="concept-name">
                  {labelOf(column)}
                  {column.units && ` (${column.units})`}
                  <Description label={labelOf(column)} text={column.description} />
                </div>
              </th>
            ))}
            {props.observation.canAddMore() && <td />}
          </tr>
        </thead>
        <tbody>
          {rows.map(row => (
            <Row key={keyOf(row)} {...props} row={row} />
          ))}
        </tbody>
      </table>
    </div>
  )
})
