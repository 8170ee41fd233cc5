import { type ComponentProps, type ComponentType, useEffect, useState } from 'react'
import { attributeFormats, type ChosenConcept } from '../domain/registration/attributeFormatter'
import type { AttributeTypeRecord } from '../domain/registration/attributeTypeMapper'
import type { ConfigFaults } from '../page/configFaults'
import { useServices } from '../page/screen'
import { useTranslate } from '../page/translation'
import type { Results } from '../records/common'
import { useFieldLinks } from '../ui/Field'
import { Check, Input, NumberInput, Select, type TypedNumber } from '../ui/inputs'
import { MyAutocomplete } from '../uiHelper/autocomplete/MyAutocomplete'
import { type FieldValidation, textDemands, validateOn } from '../uiHelper/forms/fieldValidity'
import { dateConverter } from '../uiHelper/pickers/dateConverter'
import type { DateValue } from '../util/dates/dateUtil'
import { patternOf } from '../util/text/patterns'

export type SuggestionData = Partial<Results<string>>

interface AttributeInputProps {
  attribute: AttributeTypeRecord
  value: unknown
  onChange: (value: unknown) => void
  /** The value stands for now: the input was left, or its one press is done. */
  onSettled: () => void
  disabled: boolean
  fieldValidation?: FieldValidation | null
  /** Given for a text that has suggestions. */
  suggestions?: Pick<ComponentProps<typeof MyAutocomplete<SuggestionData>>, 'source' | 'responseMap'>
}

const common = ({ attribute, disabled, onSettled }: AttributeInputProps) => ({
  required: attribute.required,
  disabled,
  onBlur: onSettled,
})

const demandsOf = ({ value, attribute, fieldValidation }: AttributeInputProps, pattern?: string) =>
  textDemands(value, {
    required: attribute.required,
    rule: fieldValidation?.[attribute.name] ?? (pattern ? { pattern } : null),
  })

const TextBox = ({ pattern, isLong, ...props }: AttributeInputProps & { pattern?: string; isLong?: boolean }) => (
  <Input
    {...common(props)}
    {...demandsOf(props, pattern)}
    {...(isLong && { maxLength: undefined })}
    value={String(props.value ?? '')}
    onChange={text => props.onChange(text)}
  />
)

/** Its pattern is the server's. Like any text of a program, and unlike a person's, it may be of any length there. */
function PatternedText(props: AttributeInputProps) {
  const { name, pattern } = props.attribute
  const { configFaults } = useServices<{ configFaults: ConfigFaults }>()
  const isUnreadable = pattern !== undefined && !patternOf(pattern)
  useEffect(() => {
    if (isUnreadable)
      configFaults.tell(`The pattern ${pattern} cannot be read`, `the server's attribute type "${name}"`)
  }, [configFaults, isUnreadable, name, pattern])
  return <TextBox {...props} isLong pattern={pattern} fieldValidation={null} />
}

const Text = ({ suggestions, ...props }: AttributeInputProps) =>
  suggestions ? (
    <MyAutocomplete
      {...common(props)}
      {...demandsOf(props)}
      {...suggestions}
      itemType="personAttribute"
      value={String(props.value ?? '')}
      onChange={props.onChange}
    />
  ) : (
    <TextBox {...props} />
  )

/** The range of the server's whole numbers. Without a `min` the browser would count the steps from what is typed. */
const WHOLE = { step: 1, min: -(2 ** 31), max: 2 ** 31 - 1 }

const numberBox = (range?: typeof WHOLE) => (props: AttributeInputProps) =>
  props.fieldValidation?.[props.attribute.name] ? (
    <TextBox {...props} />
  ) : (
    <NumberInput {...common(props)} {...range} value={props.value as TypedNumber} onChange={props.onChange} />
  )

const DateBox = (props: AttributeInputProps) => (
  <Input
    {...common(props)}
    type="date"
    value={dateConverter.toField(props.value as DateValue)}
    onChange={text => props.onChange(dateConverter.toModel(text))}
  />
)

/** Its label is the field's, so that it stands in a row with the other inputs. */
const CheckBox = ({ attribute, value, onChange, onSettled, disabled }: AttributeInputProps) => (
  <Check
    {...useFieldLinks()}
    // The browser itself would take nothing but a yes, and ask everybody for it.
    ref={validateOn(!attribute.required || (value ?? '') !== '', useTranslate()('ATTRIBUTE_YES_OR_NO_KEY'))}
    takesNo={attribute.required}
    disabled={disabled}
    checked={value === true || value === 'true'}
    onChange={isSo => {
      onChange(isSo)
      onSettled()
    }}
  />
)

interface AnswersProps extends AttributeInputProps {
  chosen: string | null | undefined
  /** What the chosen answer was called when it was saved. */
  savedText?: unknown
}

/** A saved answer that is no longer on offer stays among the choices. */
function Answers({ attribute, chosen, savedText, onChange, onSettled, disabled }: AnswersProps) {
  const offered = attribute.answers.map(({ conceptId, description }) => ({ value: conceptId, label: description }))
  const [retired] = useState(() =>
    chosen && !offered.some(({ value }) => value === chosen)
      ? [{ value: chosen, label: typeof savedText === 'string' ? savedText : chosen }]
      : [],
  )
  const choose = (uuid: string | null) => {
    onChange(uuid)
    onSettled()
  }
  return (
    <Select
      required={attribute.required}
      disabled={disabled}
      empty=""
      options={[...offered, ...retired]}
      value={chosen}
      onChange={choose}
    />
  )
}

function ConceptChoice(props: AttributeInputProps) {
  const current: ChosenConcept = props.value ?? {}
  const [saved] = useState(current)
  const appendConceptNameToModel = (conceptUuid: unknown) => {
    const answer = props.attribute.answers.find(({ conceptId }) => conceptId === conceptUuid)
    props.onChange({ conceptUuid, value: answer ?? (conceptUuid === saved.conceptUuid ? saved.value : undefined) })
  }
  return <Answers {...props} chosen={current.conceptUuid} savedText={saved.value} onChange={appendConceptNameToModel} />
}

type Format = (typeof attributeFormats)[keyof typeof attributeFormats]

export const attributeInputs: Readonly<Record<string, ComponentType<AttributeInputProps> | undefined>> = {
  [attributeFormats.text]: Text,
  [attributeFormats.freeText]: props => <TextBox {...props} isLong pattern="^\S.*$" />,
  [attributeFormats.patternedText]: PatternedText,
  [attributeFormats.concept]: ConceptChoice,
  [attributeFormats.conceptUuid]: props => <Answers {...props} chosen={props.value as string | null} />,
  [attributeFormats.integer]: numberBox(WHOLE),
  [attributeFormats.decimal]: numberBox(),
  [attributeFormats.boolean]: CheckBox,
  [attributeFormats.programBoolean]: CheckBox,
  [attributeFormats.date]: DateBox,
  [attributeFormats.programDate]: DateBox,
} satisfies Record<Format, ComponentType<AttributeInputProps>>
