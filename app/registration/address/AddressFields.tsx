import { observer } from 'mobx-react-lite'
import { Field } from '../../common/ui/Field'
import { ZanvikAutocomplete } from '../../common/uiHelper/autocomplete/ZanvikAutocomplete'
import { type FieldValidation, objectionTo } from '../../common/uiHelper/forms/fieldValidity'
import { defaults } from '../constants'
import type { AddressFieldsController, ShownLevel } from './addressFieldsController'
import type { AddressAnswer, AddressSuggestion } from './addressHierarchyService'

interface AddressProps {
  controller: AddressFieldsController
  fieldValidation: FieldValidation | null
}

const Level = observer(({ controller, fieldValidation, level }: AddressProps & { level: ShownLevel }) => {
  const { addressField: field, name } = level
  const required = controller.isRequired(level)
  const isIllegal = controller.isIllegal(level)
  const rule = fieldValidation?.[field]
  const objection = objectionTo(controller.textOf(field), { required, rule })
  return (
    <Field id={field} label={name} required={required}>
      <ZanvikAutocomplete<AddressAnswer, AddressSuggestion>
        keepsText
        required={required}
        title={rule?.errorMessage}
        disabled={controller.isReadOnly(level)}
        className={isIllegal ? 'illegalValue' : undefined}
        isInvalid={isIllegal || Boolean(objection)}
        validationMessage={objection}
        minLength={controller.isTopDown ? 1 : 2}
        most={defaults.maxAutocompleteResults}
        value={controller.textOf(field)}
        source={({ term }) => controller.getAddressEntryList(field, term)}
        responseMap={answer => controller.getAddressDataResults(answer)}
        onChange={text => controller.change(field, text)}
        onBlur={() => void controller.takeTyped()}
        onSelect={suggestion => controller.addressFieldSelected(field, suggestion)}
      />
    </Field>
  )
})

export const AddressFields = (props: AddressProps) => (
  <div className="fields">
    {props.controller.shownLevels.map(level => (
      <Level key={level.addressField} {...props} level={level} />
    ))}
  </div>
)
