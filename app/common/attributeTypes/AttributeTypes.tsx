import { observer } from 'mobx-react-lite'
import type { AttributeTypeRecord } from '../domain/registration/attributeTypeMapper'
import type { Envelope } from '../records/common'
import { Field } from '../ui/Field'
import type { FieldValidation } from '../uiHelper/forms/fieldValidity'
import { attributeInputs, type SuggestionData } from './attributeInputs'

export interface AttributeTypesProps {
  /** An observable record, which holds the value under the attribute's name. A cleared field keeps its key. */
  targetModel: Record<string, unknown>
  attribute: AttributeTypeRecord
  fieldValidation?: FieldValidation | null
  isReadOnly?: (name: string) => boolean
  isAutoComplete?: (name: string) => boolean
  getAutoCompleteList?: (name: string, query: string, itemType?: string) => Promise<Envelope<SuggestionData>>
  getDataResults?: (data: SuggestionData) => readonly string[]
  /** Told of every change. */
  onChange?: (name: string) => void
  /** Told when a value stands: its input was left, or an answer was chosen. */
  handleUpdate?: (name: string) => void
  /** In place of the attribute's name, where a page has several forms with this attribute. */
  id?: string
  /** Puts a colon behind the label. */
  isForm?: boolean
}

/** The field of one person or program attribute, with the input that its format asks for. */
export const AttributeTypes = observer(function AttributeTypes(props: AttributeTypesProps) {
  const { targetModel, attribute, fieldValidation, isReadOnly, onChange, handleUpdate, isForm } = props
  const { name, description, format, required } = attribute
  const AttributeInput = attributeInputs[format ?? '']
  const source = props.isAutoComplete?.(name) ? props.getAutoCompleteList : undefined
  const change = (value: unknown) => {
    targetModel[name] = value
    onChange?.(name)
  }
  return (
    <Field id={props.id ?? name} label={isForm ? `${description}:` : description} required={required}>
      {AttributeInput && (
        <AttributeInput
          attribute={attribute}
          value={targetModel[name]}
          onChange={change}
          onSettled={() => handleUpdate?.(name)}
          disabled={isReadOnly?.(name) ?? false}
          fieldValidation={fieldValidation}
          suggestions={source && { source, responseMap: props.getDataResults }}
        />
      )}
    </Field>
  )
})
