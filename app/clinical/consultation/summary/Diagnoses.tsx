import { observer } from 'mobx-react-lite'
import { primaryDiagnosisFirst } from '../../../common/displayControls/diagnosis/primaryDiagnosisFirst'
import { NotSentYet } from '../../../common/displayControls/frame/marks'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { useTranslate } from '../../../common/page/translation'
import { classNames } from '../../../common/ui/classNames'
import { Icon } from '../../../common/ui/Icon'
import { Card } from '../../../common/ui/page'
import { ProviderDirective } from '../../../common/uiHelper/display/ProviderDirective'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { isolated } from '../../../common/util/text/text'
import { keyOf, ratingKey } from '../diagnosis/shown'
import type { ConsultationSummaryController } from './consultationSummaryController'
import { NotedRow, NotedTable } from './NotedRow'

function Row({ diagnosis, isNotSent }: { diagnosis: Diagnosis; isNotSent: boolean }) {
  const translate = useTranslate()
  const { certainty, comments, diagnosisStatus, firstDiagnosis: first, order, revised } = diagnosis
  const name = diagnosis.getDisplayName()
  return (
    <NotedRow
      name={name}
      note={comments && `${translate('CLINICAL_SUMMARY_DIAGNOSIS_NOTES_KEY')} ${isolated(comments)}`}
    >
      <td>
        <bdi className={classNames(diagnosisStatus && 'struck')}>{name}</bdi>{' '}
        {diagnosisStatus && <span className="tag">{translate(diagnosisStatus)}</span>} {isNotSent && <NotSentYet />}
      </td>
      <td>
        {[certainty, order].flatMap(rating => (rating ? translate(ratingKey(rating)) : [])).join(', ')}
        {first && (
          <span className="soft small by">
            {DateUtil.formatDateWithTime(first.diagnosisDateTime) as string}{' '}
            {first.providers?.map(provider => (
              <ProviderDirective key={provider.uuid} creatorName={first.creatorName} providerName={provider.name} />
            ))}
          </span>
        )}
      </td>
      <td>
        {revised && (
          <span role="img" aria-label={translate('CLINICAL_SUMMARY_REVISED_KEY')}>
            <Icon name="fa-check" />
          </span>
        )}
      </td>
    </NotedRow>
  )
}

export const Diagnoses = observer(({ controller }: { controller: ConsultationSummaryController }) => {
  const translate = useTranslate()
  const tables = Object.entries({
    CLINICAL_SUMMARY_NEWLY_ADDED_KEY: controller.consultation.newlyAddedDiagnoses,
    CLINICAL_DIAGNOSIS_CURRENT_KEY: controller.currentDiagnoses,
    CLINICAL_SUMMARY_PAST_KEY: controller.editedDiagnosesFromPastEncounters,
  })
    .map(([heading, all]) => ({ heading, diagnoses: primaryDiagnosisFirst(all.filter(({ voided }) => !voided)) }))
    .filter(({ diagnoses }) => diagnoses.length > 0)
  if (tables.length === 0) return null
  return (
    <Card flush title={translate('CLINICAL_DIAGNOSES_KEY')}>
      {tables.map(({ diagnoses, heading }) => (
        <NotedTable
          key={heading}
          heads={[heading, 'CLINICAL_DIAGNOSIS_STATUS_KEY', 'CLINICAL_SUMMARY_REVISED_KEY'].map(key => translate(key))}
        >
          {diagnoses.map(diagnosis => (
            <Row key={keyOf(diagnosis)} diagnosis={diagnosis} isNotSent={controller.isNotSent(diagnosis)} />
          ))}
        </NotedTable>
      ))}
    </Card>
  )
})
