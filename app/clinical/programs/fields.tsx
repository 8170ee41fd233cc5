import { useTranslate } from '../../common/page/translation'
import type { WorkflowState } from '../../common/records/program'
import { Field } from '../../common/ui/Field'
import { Input, Select } from '../../common/ui/inputs'

interface ChoiceProps<T> {
  choices: readonly T[]
  value: T | null
  onChange: (chosen: T | null) => void
}

/** `label` and `empty` are keys. What was chosen from an earlier answer of the server is found again in a later one. */
export function ChoiceField<T extends { readonly uuid: string }>({
  label,
  empty,
  choices,
  nameOf,
  value: chosen,
  onChange,
}: ChoiceProps<T> & { label: string; empty: string; nameOf: (choice: T) => string }) {
  const translate = useTranslate()
  return (
    <Field label={`${translate(label)}:`}>
      <Select
        empty={translate(empty)}
        options={choices.map(value => ({ value, label: nameOf(value) }))}
        value={choices.find(({ uuid }) => uuid === chosen?.uuid)}
        onChange={onChange}
      />
    </Field>
  )
}

export const StateField = (props: ChoiceProps<WorkflowState>) => (
  <ChoiceField
    {...props}
    label="PROGRAM_MANAGEMENT_LABEL_PROGRAM_STATE"
    empty="PROGRAM_MANAGEMENT_CHOOSE_STATE_KEY"
    nameOf={({ concept }) => concept.display}
  />
)

export function StartField(props: { value: string; max: string; onChange: (day: string) => void }) {
  return (
    <Field label={`${useTranslate()('PROGRAM_MANAGEMENT_START_DATE_KEY')}:`} required>
      <Input type="date" required {...props} />
    </Field>
  )
}
