import { observer } from 'mobx-react-lite'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { Choice } from '../../../common/ui/Choices'
import { classNames } from '../../../common/ui/classNames'
import { Field } from '../../../common/ui/Field'
import { TextArea } from '../../../common/ui/inputs'
import { singlePress } from '../../../common/ui/singlePress'
import type { DiagnosisController } from './diagnosisController'
import { ratingKey } from './shown'

const LONGEST_COMMENT = 255

export interface RowProps {
  controller: DiagnosisController
  row: Diagnosis
}

interface ButtonsRadioProps {
  label: string
  options: readonly string[]
  model: string | null | undefined
  onChange: (model: string | undefined) => void
  isNeeded?: boolean
}

/** One of a few answers; a press on the chosen one takes it back. */
const ButtonsRadio = observer(({ label, options, model, onChange, isNeeded }: ButtonsRadioProps) => {
  const translate = useTranslate()
  const isMissing = isNeeded && !model
  return (
    <div className={classNames('rating', isMissing && 'illegalValue')}>
      <Field group label={translate(label)} error={isMissing && translate('CLINICAL_DIAGNOSIS_CHOOSE_ONE_KEY')}>
        <Choice
          options={options.map(value => ({ value, label: translate(ratingKey(value)) }))}
          value={model}
          onChange={value => onChange(value ?? undefined)}
        />
      </Field>
    </div>
  )
})

/** Order, certainty and status of a diagnosis. */
export const Ratings = observer(({ controller, row }: RowProps) => (
  <>
    <ButtonsRadio
      label="CLINICAL_DIAGNOSIS_ORDER_KEY"
      options={controller.orderOptions}
      model={row.order}
      onChange={order => controller.change(row, { order })}
      isNeeded={!row.isEmpty()}
    />
    <ButtonsRadio
      label="CLINICAL_DIAGNOSIS_CERTAINTY_KEY"
      options={controller.certaintyOptions}
      model={row.certainty}
      onChange={certainty => controller.change(row, { certainty })}
      isNeeded={!row.isEmpty()}
    />
    {controller.isStatusConfigured() && (
      <ButtonsRadio
        label="CLINICAL_DIAGNOSIS_STATUS_KEY"
        options={controller.statusOptions}
        model={row.diagnosisStatus}
        onChange={status => controller.change(row, { diagnosisStatus: status ?? null })}
      />
    )}
  </>
))

export const CommentButton = observer(({ row }: { row: Diagnosis }) => (
  <Button
    kind="quiet"
    className="sign"
    icon={row.comments ? 'fa-comment' : 'fa-comment-o'}
    aria-label={useTranslate()('CLINICAL_DIAGNOSIS_COMMENT_KEY')}
    aria-expanded={row.showComments}
    onClick={singlePress(() => {
      row.showComments = !row.showComments
    })}
  />
))

export const Comment = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  if (!row.showComments) return null
  return (
    <Field wide label={translate('CLINICAL_DIAGNOSIS_COMMENT_KEY')}>
      <TextArea
        maxLength={LONGEST_COMMENT}
        value={row.comments}
        onChange={comments => controller.change(row, { comments })}
      />
    </Field>
  )
})
