import { observer } from 'mobx-react-lite'
import { passingTime } from '../../page/passingTime'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { useFieldGroup } from '../../ui/Field'
import { Input } from '../../ui/inputs'
import { DateUtil } from '../../util/dates/dateUtil'
import { readDateTime, writeDateTime } from './dateTimeParts'
import { useParts } from './useParts'

interface DateTimePickerProps {
  /** The value as it is stored. It stays as it is until somebody changes a part. */
  model: string | null | undefined
  onChange: (model: string) => void
  disabled?: boolean
  illegalValue?: boolean
  allowFutureDates?: boolean
}

/** A date and a time that make one value together. */
export const DateTimePicker = observer(function DateTimePicker(props: DateTimePickerProps) {
  const { model, onChange, disabled, illegalValue, allowFutureDates } = props
  const translate = useTranslate()
  const [{ date, time }, change] = useParts(model, readDateTime, writeDateTime, onChange)
  const half = Boolean(date) !== Boolean(time)
  const latest = allowFutureDates ? {} : { max: DateUtil.getDateWithoutTime(passingTime()) }
  return (
    <span {...useFieldGroup()} className="parts">
      <Input
        type="date"
        className={classNames(illegalValue && 'illegalValue')}
        value={date}
        onChange={next => change({ date: next })}
        disabled={disabled}
        {...latest}
      />
      <Input
        type="time"
        id={undefined}
        aria-label={translate('CHOOSE_TIME_KEY')}
        className={classNames(half && 'illegalValue')}
        value={time}
        onChange={next => change({ time: next })}
        disabled={disabled}
      />
    </span>
  )
})
