import { saysAbnormal } from '../../../../../common/ui/abnormal'
import { singlePress } from '../../../../../common/ui/singlePress'
import type { ValueRecord } from '../../contracts'
import { useForm } from '../formContext'
import { texts } from '../texts'

interface AbnormalButtonProps {
  value: ValueRecord
  onChange: (interpretation: ValueRecord['interpretation']) => void
}

/** Marks a value as abnormal by hand, until the value changes. */
export function AbnormalButton({ value: { value, interpretation }, onChange }: AbnormalButtonProps) {
  const { translate } = useForm()
  const isAbnormal = saysAbnormal(interpretation)
  return (
    <button
      type="button"
      className="abnormal-button button"
      aria-pressed={isAbnormal}
      disabled={!value}
      onClick={singlePress(() => onChange(isAbnormal ? null : 'ABNORMAL'))}
    >
      <i className={isAbnormal ? 'fa fa-ok' : undefined} aria-hidden="true" />
      <span>{translate(texts.abnormal)}</span>
    </button>
  )
}
