/*
 * Draws the observations of one template over time as a table. The controller loads a sheet of
 * headers and rows, where each row keeps its observations by header name; `Sheet` makes grid
 * columns out of the headers, and `Cell` draws the crossing of a row and a header. With `pivotOn`
 * set to 'column' the same columns become the rows of another grid, and the table lies on its
 * side.
 */
import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { EditButton } from '../editObservation/EditButton'
import { ControlFrame } from '../frame/ControlFrame'
import { Measured } from '../frame/marks'
import { useTitle } from '../frame/titles'
import { ColumnGrid, type GridColumn, ValueGrid } from '../frame/ValueGrid'
import { Hint } from '../hint/Hint'
import { isAbnormal } from '../observation/isAbnormal'
import {
  type FlowSheet,
  FlowSheetController,
  type FlowSheetHeader,
  type FlowSheetInputs,
  type FlowSheetRow,
  MONTH,
} from './flowSheetController'
import { isImage, RowImages } from './RowImages'
import './flowSheet.css'

interface CellProps {
  row: FlowSheetRow
  header: FlowSheetHeader
  controller: FlowSheetController
  /** Stands first, so it also says when the row was recorded. */
  isKey: boolean
}

const Cell = observer(({ row, header, controller, isKey }: CellProps) => {
  const { groupByConcept, isEditable, pivotOn } = controller.config
  const observations = row.columns[header.name]
  const first = observations?.[0]
  // The first observation alone decides whether pictures are shown, and in a turned sheet they
  // never are. For the abnormal mark, one such observation among several is enough.
  const content =
    first && isImage(first) && pivotOn !== 'column' ? (
      <RowImages observation={first} row={row} controller={controller} />
    ) : (
      <Measured isAbnormal={observations?.some(isAbnormal)} short>
        {controller.commafy(observations)}
      </Measured>
    )
  if (!isKey) return content
  const date = controller.dateOf(row, header)
  // Reached only in the key cell. It gets its button if the configuration allows editing, if the
  // key is the very concept that the rows are grouped by, and if the controller has something to
  // edit for this row.
  const edited = isEditable && header.name === groupByConcept && controller.getEditObsData(row)
  return (
    <span className="key">
      {content}
      {edited && <EditButton {...edited} />}
      {date && (
        <>
          {/* Without a style sheet too, as on paper, a value must not run into the day. */}
          <br />
          <small className="soft num">{date}</small>
        </>
      )}
    </span>
  )
})

function Sheet({ sheet: { headers, rows }, controller }: { sheet: FlowSheet; controller: FlowSheetController }) {
  const isTurned = controller.config.pivotOn === 'column'
  const month: GridColumn<FlowSheetRow> = {
    head: useTranslate()(MONTH),
    // The month lies among the row's observations under a name of its own. An upright sheet shows
    // the text of its first entry, or nothing if there is none.
    cell: ({ columns }) =>
      isTurned ? controller.commafy(columns[MONTH]) : String(columns[MONTH]?.[0]?.valueAsString ?? ''),
  }
  // `place` is counted after the month has been taken out, so the key is the first real concept,
  // even where the month leads the headers.
  const concepts = headers
    .filter(({ name }) => name !== MONTH)
    .map((header, place) => ({
      head: (
        <>
          {controller.getHeaderName(header)} <Hint conceptDetails={header} />
        </>
      ),
      cell: (row: FlowSheetRow) => <Cell row={row} header={header} controller={controller} isKey={place === 0} />,
    }))
  // The first row speaks for all: if it has a month, the sheet gets that column. Without rows
  // there is none.
  const columns = rows[0]?.columns[MONTH] ? [month, ...concepts] : concepts
  if (!isTurned) return <ColumnGrid rows={rows} columns={columns} />
  return <ValueGrid rows={columns} rowHead={({ head }) => head} columns={rows} cell={({ cell }, row) => cell(row)} />
}

/** One template over time: a row for each time that it was filled in, a column for each of its concepts. */
export const ObsToObsFlowSheet: ComponentType<FlowSheetInputs> = widget(
  FlowSheetController,
  observer(({ controller }: { controller: FlowSheetController }) => {
    const { enrollment, patient, section, isOnDashboard } = controller.inputs
    const title = useTitle(section)
    // The sheet for the details isn't given `isOnDashboard`, so its own `details` stay undefined
    // and the nesting ends after one step.
    const content = <ObsToObsFlowSheet patient={patient} section={section} />
    const details = isOnDashboard && section.expandedViewConfig ? { title, content } : undefined
    return (
      <ControlFrame
        title={title}
        details={details}
        load={controller.sheet}
        concepts={controller.concepts}
        empty="NO_DATA_MESSAGE"
        latestVisits={enrollment ? 'enrolment' : controller.config.numberOfVisits}
        rotateInPrint={section.rotateInPrint}
      >
        {sheet => <Sheet sheet={sheet} controller={controller} />}
      </ControlFrame>
    )
  }),
)
