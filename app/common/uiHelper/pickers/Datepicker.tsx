import { Input } from '../../ui/inputs'
import { DateUtil } from '../../util/dates/dateUtil'
import { asPattern, readDay } from './dayFormat'

interface DatepickerProps {
  /** The day as text in the given format. */
  model: string | null | undefined
  onChange: (model: string) => void
  /** A day, or years before or after today: "-120y". */
  minDate?: string
  maxDate?: string
  /** Two letters of a part stand for all its digits. */
  dateFormat?: string
}

function limit(given: string | undefined): string | undefined {
  const years = given?.match(/^([+-]?\d+)y$/)?.[1]
  const day = years ? DateUtil.addYears(DateUtil.today(), Number(years)) : given
  return DateUtil.getDateWithoutTime(day) ?? undefined
}

/** A date field whose value is a text in a format of its own. */
export const Datepicker = ({
  model,
  onChange,
  minDate = '-120y',
  maxDate,
  dateFormat = 'dd-mm-yy',
}: DatepickerProps) => (
  <Input
    type="date"
    value={readDay(model ?? '', dateFormat)}
    onChange={day => onChange(DateUtil.getDateTimeInSpecifiedFormat(day || null, asPattern(dateFormat)) ?? '')}
    min={limit(minDate)}
    max={limit(maxDate)}
  />
)
