import { useRef } from 'react'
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
  const shown = { className: classNames(hasErrors && 'form-builder-error'), disabled: !enabled }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens to the inputs inside
    <div
      {...useFieldGroup()}
      ref={frame}
      className="parts"
      // The browser tells of no change while a time lacks its minutes.
      onBlur={() => !joinDateTime(parts) && isHalf() !== wasHalf && report({})}
    >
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
