import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { asWritten } from '../../util/text/decimalSign'
import { decimalFilter } from '../decimalFilter'
import { ControlFrame } from '../frame/ControlFrame'
import { useTitle } from '../frame/titles'
import { ColumnGrid } from '../frame/ValueGrid'
import { type Regimen, RegimenController, type RegimenInputs } from './regimenController'

function Dose({ value }: { value: unknown }) {
  const translate = useTranslate()
  if (value === 'Stop') return <span className="tag bad">{translate(value)}</span>
  if (value === 'Error') return <span className="tag wait">{translate(value)}</span>
  return asWritten(decimalFilter(value) ?? '')
}

type Row = Regimen['rows'][number]

function RegimenTable({ regimen: { headers, rows }, controller }: { regimen: Regimen; controller: RegimenController }) {
  const translate = useTranslate()
  const month = { head: translate('Month'), cell: (row: Row) => row.month }
  const date = { head: translate('Date'), cell: (row: Row) => DateUtil.formatDateWithoutTime(row.date) }
  const drugs = headers.map(header => ({
    head: controller.getAbbreviation(header),
    cell: (row: Row) => <Dose value={row.drugs[header.name ?? '']} />,
  }))
  return <ColumnGrid rows={rows} columns={[...(rows[0]?.month ? [month] : []), date, ...drugs]} />
}

/** Dates against drugs, with the dose that holds from each date. */
export const ChronicTreatmentChart: ComponentType<RegimenInputs> = widget(
  RegimenController,
  observer(({ controller }: { controller: RegimenController }) => {
    const { section, isOnDashboard } = controller.inputs
    const title = useTitle(section)
    const content = <ChronicTreatmentChart {...controller.inputs} isOnDashboard={false} />
    const details = isOnDashboard && section.expandedViewConfig ? { title, content } : undefined
    return (
      <ControlFrame
        title={title}
        details={details}
        load={controller.regimen}
        concepts={controller.concepts}
        fromServer={controller.inputs.patient.uuid}
        empty="NO_DATA_MESSAGE"
        latestVisits={controller.inputs.enrollment ? 'enrolment' : undefined}
        rotateInPrint={section.rotateInPrint}
      >
        {regimen => <RegimenTable regimen={regimen} controller={controller} />}
      </ControlFrame>
    )
  }),
)
