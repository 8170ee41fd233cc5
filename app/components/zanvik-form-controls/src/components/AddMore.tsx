import type { ControlProps } from '../contracts'
import { useForm } from './formContext'

const ADD = { translationKey: 'FORM_ADD', value: 'Add' }
const REMOVE = { translationKey: 'FORM_REMOVE', value: 'Remove' }

/** The buttons of a control that can be repeated. */
export function AddMore({ record, enabled, showAddMore, showRemove }: Pick<ControlProps, 'record' | 'enabled' | 'showAddMore' | 'showRemove'>) {
  const form = useForm()
  if (!showAddMore && !showRemove) return null
  return (
    <div className="form-builder-clone">
      {showAddMore && (
        <button
          type="button"
          className="form-builder-add-more"
          aria-label={form.translate(ADD)}
          disabled={!enabled}
          onClick={() => form.onControlAdd(record.formFieldPath)}
        >
          <i className="fa fa-plus" />
        </button>
      )}
      {showRemove && (
        <button
          type="button"
          className="form-builder-remove"
          aria-label={form.translate(REMOVE)}
          disabled={!enabled}
          onClick={() => form.onControlRemove(record.formFieldPath)}
        >
          <i className="fa fa-remove" />
        </button>
      )}
    </div>
  )
}
