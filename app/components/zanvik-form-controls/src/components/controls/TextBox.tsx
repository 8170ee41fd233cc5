import { classNames } from '../../../../../common/ui/classNames'
import { TextArea } from '../../../../../common/ui/inputs'
import type { ValueControlProps } from '../controlProps'

export const TextBox = ({ value, enabled, hasErrors, onChange }: ValueControlProps) => (
  <div className="obs-comment-section-wrap">
    <TextArea
      className={classNames(hasErrors && 'form-builder-error')}
      disabled={!enabled}
      value={String(value ?? '')}
      onChange={onChange}
    />
  </div>
)
