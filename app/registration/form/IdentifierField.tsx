import { observer } from 'mobx-react-lite'
import { useId, useRef } from 'react'
import type { Identifier } from '../../common/domain/registration/identifier'
import { useTranslate } from '../../common/page/translation'
import { Field } from '../../common/ui/Field'
import { Check, Input, Select } from '../../common/ui/inputs'
import { textDemands } from '../../common/uiHelper/forms/fieldValidity'
import { useFocusOn } from '../../common/uiHelper/forms/focus'
import { identifierInputs } from './identifierInputs'
import type { PatientCommonController } from './patientCommonController'

/** A patient's number, or why there is none yet. */
export const IdentifierText = observer(({ identifier }: { identifier: Identifier }) => {
  const translate = useTranslate()
  if (!identifier.isAwaited) return identifier.text
  return <span className="tag wait">{translate('REGISTRATION_NUMBER_COMES_KEY')}</span>
})

interface IdentifierProps {
  form: PatientCommonController
  identifier: Identifier
}

function change(identifier: Identifier, entry: Partial<Identifier>): void {
  Object.assign(identifier, entry).generate()
}

const Parts = observer(({ form, identifier, id }: IdentifierProps & { id: string }) => {
  const translate = useTranslate()
  const inputs = identifierInputs(identifier, form.isNew, form.config)
  const { identifierSources = [], description } = identifier.identifierType
  const number = useRef<HTMLInputElement>(null)
  useFocusOn(number, identifier.hasOldIdentifier)
  return (
    <div className="parts">
      {inputs.source && (
        <Select
          id={identifier.isPrimary() ? 'identifierPrefix' : `${id}-prefix`}
          aria-label={translate('REGISTRATION_IDENTIFIER_PREFIX_KEY')}
          className="narrow"
          required
          options={identifierSources.map(source => ({ value: source, label: source.prefix }))}
          value={identifier.selectedIdentifierSource}
          onChange={source => change(identifier, { selectedIdentifierSource: source ?? undefined })}
        />
      )}
      {inputs.number && (
        <Input
          placeholder={String(description ?? '')}
          disabled={inputs.isLocked}
          {...textDemands(identifier.registrationNumber, {
            required: identifier.isIdentifierRequired(),
            rule: form.config.fieldValidation?.registrationNumber,
            ref: number,
          })}
          value={identifier.registrationNumber}
          onChange={text => change(identifier, { registrationNumber: text })}
        />
      )}
      {inputs.enterId && (
        <Check
          checked={identifier.hasOldIdentifier === true}
          onChange={hasOldIdentifier => Object.assign(identifier, { hasOldIdentifier }).clearRegistrationNumber()}
        >
          {translate('REGISTRATION_LABEL_ENTER_ID')}
        </Check>
      )}
    </div>
  )
})

export const IdentifierField = observer(({ form, identifier }: IdentifierProps) => {
  const { text, number, enterId, isMarkedRequired } = identifierInputs(identifier, form.isNew, form.config)
  const translate = useTranslate()
  const ownId = useId()
  const mayBeNew = number && !form.isNew && identifier.hasIdentifierSources()
  const id = identifier.isPrimary() ? 'registrationNumber' : ownId
  return (
    <Field
      id={id}
      label={identifier.identifierType.name}
      required={isMarkedRequired}
      hint={mayBeNew && translate('REGISTRATION_EMPTY_FOR_NEW_NUMBER_KEY')}
      group={!number}
      wide={enterId}
    >
      {text ? (
        <p className="value">
          <IdentifierText identifier={identifier} />
        </p>
      ) : (
        <Parts form={form} identifier={identifier} id={id} />
      )}
    </Field>
  )
})
