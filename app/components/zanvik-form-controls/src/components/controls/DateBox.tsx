import { classNames } from '../../../../../common/ui/classNames'
import { Input } from '../../../../../common/ui/inputs'
import { splitDateTime } from '../../helpers/dateTime'
import type { ValueControlProps } from '../controlProps'

export const DateBox = ({ value, enabled, hasErrors, onChange }: ValueControlProps) => (
  <Input
    type="date"
    className={classNames(hasErrors && 'form-builder-error')}
    disabled={!enabled}
    value={splitDateTime(value).date}
    onChange={text => onChange(text || undefined)}
  />
)
