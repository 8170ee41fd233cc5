import type { DrugSchedule } from '../../domain/orders/drugs/drugSchedule'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { Sign } from '../frame/marks'
import { ValueGrid } from '../frame/ValueGrid'

interface TreatmentChartProps {
  schedule: DrugSchedule
  /** A drug that is still taken, but was prescribed in another visit, is not in it. */
  isOfOneVisit: boolean
}

/** Which drug an admitted patient was to get on which day. */
export function TreatmentChart({ schedule: { fromDate, toDate, days, drugs }, isOfOneVisit }: TreatmentChartProps) {
  const translate = useTranslate()
  const active = translate('DRUG_IS_ACTIVE_KEY')
  const marks = {
    active: (
      <span className="tag good">
        <Sign label={active}>✓</Sign>
      </span>
    ),
    stopped: (
      <span className="tag bad">
        <Sign label={translate('DRUG_IS_STOPPED_KEY')}>■</Sign>
      </span>
    ),
    inactive: null,
  }
  return (
    <div className="group">
      <h3>{translate('Treatment Chart')}</h3>
      <ValueGrid
        corner={[fromDate, toDate].map(date => DateUtil.formatDateWithoutTime(date)).join(' - ')}
        rows={days.filter(({ date }) => drugs.some(drug => drug.isActiveOnDate(date)))}
        rowHead={({ date }) => DateUtil.formatDateWithoutTime(date)}
        columns={drugs}
        columnHead={drug => (
          <>
            <bdi>{drug.orders[0]?.getDisplayName()}</bdi>{' '}
            {drug.isActive() && <span className="tag good">{active}</span>}
          </>
        )}
        cell={({ date }, drug) => marks[drug.getStatusOnDate(date)]}
      />
      {isOfOneVisit && <p className="sentence soft">{translate('TREATMENT_CHART_OF_VISIT_KEY')}</p>}
    </div>
  )
}
