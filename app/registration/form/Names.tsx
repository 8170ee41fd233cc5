import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { useTranslate } from '../../common/page/translation'
import { Field } from '../../common/ui/Field'
import { Check, Input } from '../../common/ui/inputs'
import { MyAutocomplete } from '../../common/uiHelper/autocomplete/MyAutocomplete'
import { textDemands } from '../../common/uiHelper/forms/fieldValidity'
import { useFocusOn } from '../../common/uiHelper/forms/focus'
import type { PatientCommonController } from './patientCommonController'

interface Parts {
  form: PatientCommonController
}

interface NamePart {
  readonly id: string
  readonly placeholder: string
  readonly title?: string
  readonly required?: boolean
}

const NameInput = observer(({ form, part, takesFocus }: Parts & { part: NamePart; takesFocus: boolean }) => {
  const ref = useRef<HTMLInputElement>(null)
  useFocusOn(ref, takesFocus)
  const value = String(form.patient[part.id] ?? '')
  const attributes = {
    ...part,
    'aria-label': part.placeholder,
    'aria-required': part.required ?? false,
    autoCapitalize: 'words',
    ...textDemands(value, { ...part, rule: form.config.fieldValidation?.[part.id], ref }),
    value,
    onChange: (text: string) => form.setName(part.id, text),
  }
  if (!form.isAutoComplete(part.id)) return <Input {...attributes} />
  return (
    <MyAutocomplete
      {...attributes}
      itemType="personName"
      source={(field, query, type) => form.getAutoCompleteList(field, query, type)}
      responseMap={data => form.getDataResults(data)}
    />
  )
})

interface NameProps extends Parts {
  label: string
  /** Given, middle and family name. */
  parts: readonly NamePart[]
  takesFocus: boolean
}

function Name({ form, label, parts, takesFocus }: NameProps) {
  const isShown = [true, form.config.showMiddleName, form.config.showLastName]
  return (
    <Field group wide label={label} required={parts[0]?.required}>
      <div className="parts name">
        {parts.map(
          (part, index) =>
            isShown[index] && (
              <NameInput key={part.id} form={form} part={part} takesFocus={takesFocus && index === 0} />
            ),
        )}
      </div>
    </Field>
  )
}

const CasteTie = observer(({ form }: Parts) => (
  <Check
    className="wide"
    checked={form.patient.sameAsLastName === true}
    onChange={isTied => form.setCasteAsLastName(isTied)}
  >
    {useTranslate()('REGISTRATION_LABEL_CASTE_SAME_LAST_NAME')}
  </Check>
))

const PARTS = [
  ['givenName', 'REGISTRATION_LABEL_PATIENT_FIRSTNAME', 'REGISTRATION_LABEL_PATIENT_ENTER_NAME'],
  ['middleName', 'REGISTRATION_LABEL_PATIENT_MIDDLE_NAME', 'REGISTRATION_LABEL_PATIENT_ENTER_MIDDLE_NAME'],
  ['familyName', 'REGISTRATION_LABEL_PATIENT_LAST_NAME', 'REGISTRATION_LABEL_PATIENT_ENTER_LAST_NAME'],
] as const

export function Names({ form }: Parts) {
  const translate = useTranslate()
  const { local, isLastNameMandatory } = form.config
  const parts = PARTS.map(([id, placeholder, hint]) => ({
    id,
    placeholder: translate(placeholder),
    title: translate(hint),
    required: id === 'givenName' || (id === 'familyName' && isLastNameMandatory),
  }))
  const localParts = [
    local.placeholderForGivenName,
    local.placeholderForMiddleName,
    local.placeholderForFamilyName,
  ].map((placeholder = '', index) => ({ id: `${PARTS[index]?.[0]}Local`, placeholder }))
  return (
    <>
      {local.showNameField && (
        <Name form={form} label={local.labelForNameField} parts={localParts} takesFocus={form.takesFocus} />
      )}
      <Name
        form={form}
        label={translate('REGISTRATION_LABEL_PATIENT_NAME')}
        parts={parts}
        takesFocus={form.takesFocus && !local.showNameField}
      />
      {form.showCasteSameAsLastName() && <CasteTie form={form} />}
    </>
  )
}
