import { classNames } from '../../../../../common/ui/classNames'
import { Input } from '../../../../../common/ui/inputs'
import type { ValueControlProps } from '../controlProps'
import { getRange } from './range'

/** What is no number is reported as it was typed: its finding then stops the save. */
export function NumericBox({ metadata, value, enabled, hasErrors, hasWarnings, onChange }: ValueControlProps) {
  const range = getRange(metadata.lowNormal, metadata.hiNormal)
  return (
    <div className="fl">
      <Input
        type="number"
        className={classNames(hasErrors && 'form-builder-error', hasWarnings && 'form-builder-warning')}
        disabled={!enabled}
        value={typeof value === 'number' ? value : String(value ?? '')}
        onChange={typed => onChange(typed || undefined)}
      />
      {range && <span className="form-builder-valid-range">{range}</span>}
    </div>
  )
}
