import type { Settings } from '../start/settings'

/** What the hospital has decided about the patient form. */
export function formConfigOf({ descriptor, patientConfiguration, fieldValidation, genderMap }: Settings) {
  const isOn = (name: string, unlessSet = false) => Boolean(descriptor.getConfigValue(name) ?? unlessSet)
  const names = (name: string) => descriptor.getConfigValue<readonly string[]>(name) ?? []
  const caste = patientConfiguration.attributeTypes.find(({ name }) => name.toLowerCase() === 'caste')
  return {
    autoCompleteFields: names('autoCompleteFields'),
    readOnlyExtraIdentifiers: names('readOnlyExtraIdentifiers'),
    readOnlyFields: names('readOnlyFields'),
    showMiddleName: isOn('showMiddleName'),
    showLastName: isOn('showLastName'),
    isLastNameMandatory: isOn('isLastNameMandatory'),
    showBirthTime: isOn('showBirthTime', true),
    dobMandatory: isOn('dobMandatory'),
    showEnterID: isOn('showEnterID', true),
    disablePhotoCapture: isOn('disablePhotoCapture'),
    /** The name of the attribute that can follow the family name. */
    caste: isOn('showCasteSameAsLastNameCheckbox') ? caste?.name : undefined,
    local: patientConfiguration.local(),
    otherAttributes: patientConfiguration.customAttributeRows().flat(),
    genders: Object.entries(genderMap).map(([value, label]) => ({ value, label })),
    fieldValidation,
  }
}

export type FormConfig = ReturnType<typeof formConfigOf>
