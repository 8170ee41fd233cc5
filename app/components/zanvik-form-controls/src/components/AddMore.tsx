import { singlePress } from '../../../../common/ui/singlePress'
import type { ControlProps } from './controlProps'
import { useForm } from './formContext'
import { texts } from './texts'

/** The buttons of a control that can be repeated. */
export function AddMore({ record, enabled, showAddMore, showRemove }: ControlProps) {
  const form = useForm()
  if (!showAddMore && !showRemove) return null
  return (
    <div className="form-builder-clone">
      {showAddMore && (
        <button
          type="button"
          className="form-builder-add-more button"
          aria-label={form.translate(texts.add)}
          disabled={!enabled}
          onClick={singlePress(() => form.onControlAdd(record.key))}
        >
          <i className="fa fa-plus" />
        </button>
      )}
      {showRemove && (
        <button
          type="button"
          className="form-builder-remove button"
          aria-label={form.translate(texts.remove)}
          disabled={!enabled}
          onClick={singlePress(() => form.onControlRemove(record.key))}
        >
          <i className="fa fa-remove" />
        </button>
      )}
    </div>
  )
}
