import { classNames } from '../../../../../common/ui/classNames'
import { useFieldGroup } from '../../../../../common/ui/Field'
import { Input } from '../../../../../common/ui/inputs'
import { joinDateTime, splitDateTime } from '../../helpers/dateTime'
import type { ValueControlProps } from '../controlProps'
import { useForm } from '../formContext'
import { texts } from '../texts'

/** A date and a time. One of them alone is kept, and said to be incomplete. */
export function DateTime({ value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const parts = splitDateTime(value)
  const shown = { className: classNames(hasErrors && 'form-builder-error'), disabled: !enabled }
  return (
    <div {...useFieldGroup()} className="parts">
      <Input
        {...shown}
        type="date"
        aria-label={translate(texts.date)}
        value={parts.date}
        onChange={date => onChange(joinDateTime({ ...parts, date }))}
      />
      <Input
        {...shown}
        type="time"
        id={undefined}
        aria-label={translate(texts.time)}
        value={parts.time}
        onChange={time => onChange(joinDateTime({ ...parts, time }))}
      />
    </div>
  )
}
