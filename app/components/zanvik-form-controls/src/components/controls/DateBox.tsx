import { classNames } from '../../../../../common/ui/classNames'
import { Input } from '../../../../../common/ui/inputs'
import type { ValueControlProps } from '../../contracts'
import { splitDateTime } from '../../helpers/dateTime'

export const DateBox = ({ value, enabled, hasErrors, onChange }: ValueControlProps) => (
  <Input
    type="date"
    className={classNames(hasErrors && 'form-builder-error')}
    disabled={!enabled}
    value={splitDateTime(value).date}
    onChange={text => onChange(text || undefined)}
  />
)
