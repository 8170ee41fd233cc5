import { type FocusEvent, useRef } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { isHalfTyped } from '../../../../../common/ui/DateField'
import { useFieldGroup } from '../../../../../common/ui/Field'
import { Input } from '../../../../../common/ui/inputs'
import { HALF_DATE, joinDateTime, splitDateTime } from '../../helpers/dateTime'
import type { ValueControlProps } from '../controlProps'
import { useForm } from '../formContext'
import { texts } from '../texts'

/** A date and a time. One of them alone is kept, as is a part of one, and said to be incomplete. */
export function DateTime({ value, enabled, hasErrors, onChange }: ValueControlProps) {
  const { translate } = useForm()
  const frame = useRef<HTMLDivElement>(null)
  const wasHalf = value === HALF_DATE
  const parts = splitDateTime(wasHalf ? undefined : value)
  const isHalf = () => [...(frame.current?.querySelectorAll('input') ?? [])].some(isHalfTyped)
  const report = (change: Partial<typeof parts>) =>
    onChange(joinDateTime({ ...parts, ...change }) ?? (isHalf() ? HALF_DATE : undefined))
  const shown = {
    className: classNames(hasErrors && 'form-builder-error'),
    disabled: !enabled,
    // The browser tells of no change while a time lacks its minutes. A year that is made whole here has been reported.
    onBlur: ({ target }: FocusEvent<HTMLInputElement>) =>
      !target.value && !joinDateTime(parts) && isHalf() !== wasHalf && report({}),
  }
  return (
    <div {...useFieldGroup()} ref={frame} className="parts">
      <Input
        {...shown}
        type="date"
        aria-label={translate(texts.date)}
        value={parts.date}
        onChange={date => report({ date })}
      />
      <Input
        {...shown}
        type="time"
        id={undefined}
        aria-label={translate(texts.time)}
        value={parts.time}
        onChange={time => report({ time })}
      />
    </div>
  )
}
