import { observer } from 'mobx-react-lite'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Icon } from '../../../common/ui/Icon'
import { singlePress } from '../../../common/ui/singlePress'
import { ProviderDirective } from '../../../common/uiHelper/display/ProviderDirective'
import { zkConfirmClick } from '../../../common/uiHelper/leaving/confirmations'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { Comment, CommentButton, Ratings, type RowProps } from './Ratings'
import { ratingKey } from './shown'

/** How a diagnosis was judged at one time, and by whom. */
const Judgement = observer(({ heading, diagnosis }: { heading?: string; diagnosis: Diagnosis }) => {
  const translate = useTranslate()
  const { certainty, creatorName, diagnosisDateTime, diagnosisStatus, order, providers } = diagnosis
  const ratings = [certainty, order, diagnosisStatus].flatMap(rating => (rating ? translate(ratingKey(rating)) : []))
  return (
    <span className="judgement">
      {heading && <span className="soft">{translate(heading)}: </span>}
      {ratings.join(', ')}
      <span className="soft small by">
        {DateUtil.formatDateWithoutTime(diagnosisDateTime) as string}{' '}
        {providers?.map(({ name, uuid }) => (
          <ProviderDirective key={uuid} creatorName={creatorName} providerName={name} />
        ))}
      </span>
    </span>
  )
})

export const SavedDiagnosis = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  const name = row.getDisplayName()
  const first = row.firstDiagnosis?.revised ? row.firstDiagnosis : undefined
  const remove = zkConfirmClick(() => controller.deleteDiagnosis(row), translate('CLINICAL_DIAGNOSIS_DELETE_ASK_KEY'))
  return (
    <li className={classNames('saved-diagnosis', row.isDirty && 'changed')}>
      <div className="summary">
        <button
          className="plain"
          type="button"
          aria-expanded={row.show}
          onClick={singlePress(() => controller.toggle(row))}
        >
          <span>
            <Icon name={row.show ? 'fa-caret-down' : 'fa-caret-right'} className="fa-fw" />
            <strong>
              <bdi>{name}</bdi>
            </strong>{' '}
            {row.isDirty && <span className="tag wait">{translate('CLINICAL_DIAGNOSIS_CHANGED_KEY')}</span>}
          </span>
          {first ? <Judgement heading="CLINICAL_DIAGNOSIS_INITIAL_KEY" diagnosis={first} /> : <span />}
          <Judgement heading={first && 'CLINICAL_DIAGNOSIS_CURRENT_KEY'} diagnosis={row} />
        </button>
        <CommentButton row={row} />
        {controller.canDeleteDiagnosis && (
          <Button
            kind="quiet"
            danger
            className="sign"
            icon="fa-trash"
            aria-label={translate('CLINICAL_DIAGNOSIS_DELETE_KEY', { name })}
            onClick={remove}
          />
        )}
      </div>
      {(row.show || row.showComments) && (
        <div className="changes">
          {row.show && <Ratings controller={controller} row={row} />}
          <Comment controller={controller} row={row} />
        </div>
      )}
    </li>
  )
})
