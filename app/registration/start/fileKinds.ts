/** What the configuration files of the registration page may hold. */
import { appFile, extensionFile, withParams } from '../../common/appFramework/settings/extensionKinds'
import {
  addressWith,
  anything,
  byName,
  byNameOf,
  listOf,
  nameOf,
  namesOf,
  number,
  pattern,
  record,
  shortcut,
  text,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import type { FileKinds } from '../../common/appFramework/settings/usable'
import { conceptFields } from '../../common/conceptSet/concepts/conceptFieldKinds'
import { textOrTexts, titles } from '../../common/displayControls/controlKinds'

export const attributeSection = record({
  attributes: namesOf('person attribute'),
  title: text,
  translationKey: text,
  shortcutKey: shortcut,
  order: number,
  expanded: yesNo,
})

const printOption = record({ templateUrl: text, shortcutKey: shortcut, ...titles })

const ofPatient = addressWith('patientUuid')

const criterion = { label: text, placeholder: text }

export const registrationConfig = record({
  defaultIdentifierPrefix: nameOf('source of numbers with the prefix'),
  showEnterID: yesNo,
  readOnlyExtraIdentifiers: namesOf('kind of number'),
  showMiddleName: yesNo,
  showLastName: yesNo,
  isLastNameMandatory: yesNo,
  showCasteSameAsLastNameCheckbox: yesNo,
  dobMandatory: yesNo,
  showBirthTime: yesNo,
  disablePhotoCapture: yesNo,
  addressHierarchy: record({ showAddressFieldsTopDown: yesNo, strictAutocompleteFromLevel: nameOf('address field') }),
  prepopulateFields: namesOf('level of the address'),
  patientInformation: byName((value, reader, path) => {
    if (path.at(-1) === 'defaults') byNameOf('person attribute', anything)(value, reader, path)
    else attributeSection(value, reader, path)
  }),
  mandatoryPersonAttributes: namesOf('person attribute'),
  readOnlyFields: namesOf('person attribute'),
  autoCompleteFields: namesOf('name or person attribute'),
  fieldValidation: byNameOf('field', record({ pattern, errorMessage: text })),
  showSaveConfirmDialog: yesNo,
  defaultVisitType: nameOf('visit type'),
  diagnosisStatus: text,
  afterVisitSaveForwardUrl: ofPatient,
  patientSearch: record({
    searchByPatientIdentifier: yesNo,
    address: record({ ...criterion, field: nameOf('address column') }),
    customAttributes: record({ ...criterion, fields: namesOf('person attribute') }),
    programAttributes: record({ ...criterion, field: nameOf('program attribute') }),
  }),
  patientSearchResults: record({
    address: record({ fields: namesOf('address column') }),
    personAttributes: record({ fields: namesOf('person attribute') }),
    programAttributes: record({ fields: namesOf('program attribute') }),
  }),
  searchByIdForwardUrl: ofPatient,
  printOptions: listOf(printOption),
  conceptSetUI: conceptFields,
})

/** Of the visit page: a concept set, or a form. */
export const visitSection = record({
  conceptName: nameOf('concept'),
  formName: text,
  translationKey: text,
  title: text,
  required: yesNo,
  showIf: textOrTexts,
  showLatest: yesNo,
  conceptNames: namesOf('concept'),
})

export const nextStep = record({ display: text, forwardUrl: ofPatient, shortcutKey: shortcut }, ['forwardUrl'])

export const registrationFileKinds: FileKinds = {
  'app.json': appFile(registrationConfig),
  'extension.json': extensionFile({
    'org.zanvik.registration.navigation': {
      link: record({ url: addressWith(), icon: nameOf('icon'), shortcutKey: shortcut }),
    },
    'org.zanvik.registration.patient.search.result.action': { any: record({ url: ofPatient }) },
    'org.zanvik.registration.patient.next': { config: withParams(nextStep) },
    'org.zanvik.registration.conceptSetGroup.observations': {
      config: withParams(record(visitSection.keys, ['conceptName'])),
      forms: withParams(record(visitSection.keys, ['formName'])),
    },
  }),
}
