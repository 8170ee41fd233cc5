import { useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { Input } from '../../../../../common/ui/inputs'
import type { ValueControlProps } from '../../contracts'
import { useForm } from '../formContext'
import { texts } from '../texts'
import { getRange } from './range'

export function NumericBox({ metadata, value, enabled, hasErrors, hasWarnings, onChange }: ValueControlProps) {
  const { translate } = useForm()
  // For such as "-" or "3-4" the input gives no value, yet it stands there. While it is typed it may still become a
  // number.
  const [wasLeftUnreadable, setLeftUnreadable] = useState(false)
  const text = String(value ?? '')
  const isUnreadable = wasLeftUnreadable && text === ''
  const range = getRange(metadata.lowNormal, metadata.hiNormal)
  return (
    <div className="fl">
      <Input
        type="number"
        className={classNames(
          (hasErrors || isUnreadable) && 'form-builder-error',
          hasWarnings && 'form-builder-warning',
        )}
        disabled={!enabled}
        value={text}
        onChange={typed => onChange(typed.trim() || undefined)}
        onInput={() => setLeftUnreadable(false)}
        onBlur={({ target }) => setLeftUnreadable(target.validity.badInput)}
      />
      {isUnreadable ? (
        <span className="form-builder-findings error">{translate(texts.notANumber)}</span>
      ) : (
        range && <span className="form-builder-valid-range">{range}</span>
      )}
    </div>
  )
}
