import { useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { Input } from '../../../../../common/ui/inputs'
import type { ValueControlProps } from '../../contracts'
import { useForm } from '../formContext'
import { getRange } from './range'
import { texts } from './texts'

export function NumericBox({ metadata, value, enabled, hasErrors, hasWarnings, onChange }: ValueControlProps) {
  const { translate } = useForm()
  /** Such as "-" or "1e": the input gives no value for it, yet it stands there. */
  const [isUnreadable, setUnreadable] = useState(false)
  const range = getRange(metadata.lowNormal, metadata.hiNormal)
  const change = (text: string, { validity }: HTMLInputElement) => {
    setUnreadable(validity.badInput)
    onChange(text.trim() || undefined)
  }
  return (
    <div className="fl">
      <Input
        type="number"
        className={classNames((hasErrors || isUnreadable) && 'form-builder-error', hasWarnings && range && 'form-builder-warning')}
        disabled={!enabled}
        value={value as string | number | undefined}
        onChange={change}
      />
      {range && <span className="form-builder-valid-range">{range}</span>}
      {isUnreadable && <span className="form-builder-findings error">{translate(texts.notANumber)}</span>}
    </div>
  )
}
