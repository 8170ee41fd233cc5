import { type MouseEvent, type Ref, useImperativeHandle, useState } from 'react'
import { singlePress } from '../../../../../common/ui/singlePress'
import type { LabelRecord, Writer } from '../contracts'
import { TranslationKeyGenerator } from '../definitions/TranslationKeyGenerator'
import { Clickable, TrashButton } from './parts'

/**
 * A text that is edited in place. It is read once, and its key is made once: translations must survive a renaming.
 * Whoever holds it can write it also while it isn't shown.
 */
export function useLabel<R extends LabelRecord>(record: R) {
  const [text, setText] = useState(record.value)
  const [key] = useState(() => record.translationKey || new TranslationKeyGenerator(record.value, record.id).build())
  const written: R = { ...record, translationKey: record.translationKey || key, value: text }
  return { written, setText }
}

const takeFocus = (input: HTMLInputElement | null) => {
  input?.focus()
  input?.select()
}

interface LabelViewProps {
  readonly label: ReturnType<typeof useLabel<LabelRecord>>
  readonly onDelete?: (event: MouseEvent) => void
  readonly dispatch?: () => void
}

export function LabelView({ label: { written, setText }, onDelete, dispatch }: LabelViewProps) {
  const [isEditing, setEditing] = useState(false)
  const commit = ({ value }: HTMLInputElement) => {
    if (value.trim()) setText(value.trim())
    setEditing(false)
  }
  const onClick = (event: MouseEvent) => {
    if (!dispatch) return
    dispatch()
    event.stopPropagation()
  }
  if (isEditing)
    return (
      <input
        className="form-builder-label input"
        aria-label="Caption"
        ref={takeFocus}
        defaultValue={written.value}
        onKeyUp={({ key, currentTarget }) => key === 'Enter' && commit(currentTarget)}
        onBlur={({ currentTarget }) => commit(currentTarget)}
      />
    )
  return (
    <Clickable className="control-wrapper-content" onClick={onClick}>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: it names a control of the form to be, and none of this page. */}
      <label title="Double-click to rename" onDoubleClick={() => setEditing(true)}>
        {written.units ? `${written.value} ${written.units}` : written.value}
      </label>
      {onDelete && <TrashButton onClick={singlePress(onDelete)} />}
    </Clickable>
  )
}

interface LabelProps<R extends LabelRecord> {
  readonly metadata: R
  readonly showDeleteButton?: boolean
  readonly deleteControl?: (event: MouseEvent) => void
  readonly dispatch?: () => void
  readonly ref?: Ref<Writer<R>>
}

/** A text that stands by itself between the controls. */
export function LabelDesigner<R extends LabelRecord>({
  metadata,
  showDeleteButton,
  deleteControl,
  dispatch,
  ref,
}: LabelProps<R>) {
  const label = useLabel(metadata)
  useImperativeHandle(ref, () => ({ getJsonDefinition: () => label.written }))
  return <LabelView label={label} onDelete={showDeleteButton ? deleteControl : undefined} dispatch={dispatch} />
}

LabelDesigner.injectConceptToMetadata = <R,>(metadata: R): R => metadata
