import { useState } from 'react'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { useFieldGroup } from '../../ui/Field'
import { Select } from '../../ui/inputs'
import type { Clock } from '../../util/dates/clock'
import { readMonthYear, writeMonthYear, yearList } from './monthYearParts'
import { useParts } from './useParts'

interface MonthYearPickerProps {
  model: string | null | undefined
  onChange: (model: string) => void
  disabled?: boolean
  illegalValue?: boolean
  minYear?: number
  maxYear?: number
}

/** A month of a year, for what nobody knows to the day. */
export function MonthYearPicker({ model, onChange, disabled, illegalValue, minYear, maxYear }: MonthYearPickerProps) {
  const { clock } = useServices<{ clock: Clock }>()
  const translate = useTranslate()
  const [{ month, year }, change] = useParts(model, readMonthYear, writeMonthYear, onChange)
  const [years] = useState(() => yearList(clock.now(), minYear, maxYear))
  const chooseMonth = translate('CHOOSE_MONTH_KEY')
  const chooseYear = translate('CHOOSE_YEAR_KEY')
  const offeredYears = year === null || years.includes(year) ? years : [year, ...years]
  return (
    <span {...useFieldGroup()} className="parts">
      <Select
        aria-label={chooseMonth}
        empty={chooseMonth}
        options={translate('MONTHS')
          .split(',')
          .map((label, value) => ({ value, label: label.trim() }))}
        className={classNames((illegalValue || (month === null && year !== null)) && 'illegalValue')}
        value={month}
        onChange={next => change({ month: next })}
        disabled={disabled}
      />
      <Select
        id={undefined}
        aria-label={chooseYear}
        empty={chooseYear}
        options={offeredYears.map(value => ({ value, label: String(value) }))}
        className={classNames((illegalValue || (year === null && month !== null)) && 'illegalValue')}
        value={year}
        onChange={next => change({ year: next })}
        disabled={disabled}
      />
    </span>
  )
}
