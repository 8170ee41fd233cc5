import { classNames } from '../../../../../common/ui/classNames'
import { isHalfTyped } from '../../../../../common/ui/DateField'
import { Input } from '../../../../../common/ui/inputs'
import { HALF_DATE, splitDateTime } from '../../helpers/dateTime'
import type { ValueControlProps } from '../controlProps'

export function DateBox({ value, enabled, hasErrors, onChange }: ValueControlProps) {
  const report = (input: HTMLInputElement) => onChange(isHalfTyped(input) ? HALF_DATE : input.value || undefined)
  return (
    <Input
      type="date"
      className={classNames(hasErrors && 'form-builder-error')}
      disabled={!enabled}
      value={value === HALF_DATE ? '' : splitDateTime(value).date}
      onChange={(_, input) => report(input)}
      // A form that is opened again shows nothing of the half that it holds.
      onKeyUp={({ key, currentTarget }) =>
        value === HALF_DATE && (key === 'Backspace' || key === 'Delete') && report(currentTarget)
      }
      // Nor does the field tell of a part that was typed in the place of an erased one.
      onBlur={({ currentTarget }) => value !== HALF_DATE && isHalfTyped(currentTarget) && report(currentTarget)}
    />
  )
}
