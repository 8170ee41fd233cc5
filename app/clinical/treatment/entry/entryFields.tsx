import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { Named } from '../../../common/domain/orders/drugs/treatmentConfig'
import { useTranslate } from '../../../common/page/translation'
import { Field } from '../../../common/ui/Field'
import { NumberInput, Select, type TypedNumber } from '../../../common/ui/inputs'
import type { AddTreatmentController } from './addTreatmentController'
import { ENTRY_RULES, type EntryField, type NumberEntry } from './entryRules'

export interface EntryProps {
  entry: AddTreatmentController
}

interface FrameProps extends EntryProps {
  field: EntryField
  label: string
  hint?: string
  wide?: boolean
}

export const idOf = (field: EntryField) => `treatment-${field}`

/** Label, mark and complaint around a control, by the rules of its field. The class leads the focus there. */
export const Frame = observer((props: FrameProps & { children: (className?: string) => ReactNode }) => {
  const { entry, field, children, ...frame } = props
  const translate = useTranslate()
  if (!entry.form.isShown(field)) return null
  const fault = entry.formInvalid && entry.form.faultOf(field)
  const { min, max } = ENTRY_RULES[field]
  const error = fault && translate(fault, { min, max })
  return (
    <Field {...frame} id={idOf(field)} required={entry.form.isRequired(field)} error={error}>
      {children(fault ? 'illegalValue' : undefined)}
    </Field>
  )
})

export const NumberEntryField = observer(
  ({ placeholder, ...frame }: FrameProps & { field: NumberEntry; placeholder?: string }) => {
    const { entry, field } = frame
    const value = entry.form.shownIn(field) as TypedNumber
    return (
      <Frame {...frame}>
        {className => (
          <NumberInput
            className={className}
            inputMode={ENTRY_RULES[field].isWhole ? 'numeric' : 'decimal'}
            placeholder={placeholder}
            value={value}
            onChange={typed => entry.form.setNumber(field, typed)}
          />
        )}
      </Frame>
    )
  },
)

interface NamesProps {
  offered: readonly Named[]
  value: string | undefined
  onChange: (name: string | undefined) => void
  empty?: string
  className?: string
}

/** A name that the line holds is shown and kept, even where the tab doesn't offer it. */
export function NameSelect({ offered, value, onChange, ...attributes }: NamesProps) {
  const names = new Set([...offered.map(({ name }) => name), ...(value ? [value] : [])])
  const options = [...names].map(name => ({ value: name, label: name }))
  return <Select {...attributes} options={options} value={value} onChange={name => onChange(name ?? undefined)} />
}

export const NameField = observer(({ offered, onChange, empty, ...frame }: FrameProps & Omit<NamesProps, 'value'>) => {
  const value = frame.entry.form.shownIn(frame.field) as string | undefined
  return <Frame {...frame}>{className => <NameSelect {...{ className, empty, offered, onChange, value }} />}</Frame>
})
