import { observer } from 'mobx-react-lite'
import { NotSentYet } from '../../../common/displayControls/frame/marks'
import type { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { useTranslate } from '../../../common/page/translation'
import { classNames } from '../../../common/ui/classNames'
import { Card } from '../../../common/ui/page'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ConsultationSummaryController } from './consultationSummaryController'
import { NotedRow, NotedTable } from './NotedRow'

function Row({ line, isNotSent }: { line: DrugOrderViewModel; isNotSent: boolean }) {
  const translate = useTranslate()
  const isStopped = line.isDiscontinuedOrStopped()
  const struck = classNames((isStopped || line.isMarkedForDiscontinue) && 'struck')
  const note = (
    <>
      {translate('CLINICAL_SUMMARY_TREATMENT_NOTES_KEY')} <bdi>{line.additionalInstructions}</bdi>
      <span className="soft small by">
        {DateUtil.formatDateWithTime(line.effectiveStartDate) as string} {line.provider?.name}
      </span>
    </>
  )
  return (
    <NotedRow name={line.getDisplayName()} note={note}>
      <td>
        <bdi className={struck}>{line.getDisplayName()}</bdi> {isNotSent && <NotSentYet />}
      </td>
      <td colSpan={2}>
        <span className={struck}>{line.getDescription() || ' - '}</span>{' '}
        {isStopped &&
          translate('CLINICAL_SUMMARY_STOPPED_ON_KEY', {
            date: DateUtil.formatDateWithoutTime(line.effectiveStopDate),
          })}
      </td>
    </NotedRow>
  )
}

export const Treatments = observer(({ controller }: { controller: ConsultationSummaryController }) => {
  const translate = useTranslate()
  const { savedTreatments } = controller
  const { discontinuedDrugs } = controller.consultation
  const tables = [
    { heads: ['CLINICAL_SUMMARY_DRUG_NAME_KEY', 'CLINICAL_SUMMARY_DOSAGE_KEY'], lines: savedTreatments },
    { heads: ['CLINICAL_SUMMARY_NEW_TREATMENTS_KEY'], lines: controller.newTreatments },
    { heads: ['CLINICAL_SUMMARY_DISCONTINUED_KEY'], lines: discontinuedDrugs },
  ].filter(({ lines }) => lines.length > 0)
  if (tables.length === 0) return null
  return (
    <Card flush title={translate('CLINICAL_SUMMARY_TREATMENTS_KEY')}>
      {tables.map(({ heads, lines }) => (
        <NotedTable key={heads[0]} heads={heads.map(key => translate(key))}>
          {lines.map(line => (
            <Row key={line.key} line={line} isNotSent={controller.isNotSent(line)} />
          ))}
        </NotedTable>
      ))}
    </Card>
  )
})
