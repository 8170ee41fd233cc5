/** What the configuration files of the registration page may hold. */
import { appFile, extensionFile } from '../../common/appFramework/settings/extensionKinds'
import {
  anything,
  byName,
  listOf,
  number,
  pattern,
  record,
  text,
  texts,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import type { FileKinds } from '../../common/appFramework/settings/usable'
import { conceptFields } from '../../common/conceptSet/concepts/conceptFieldKinds'
import { textOrTexts, titles } from '../../common/displayControls/controlKinds'

export const attributeSection = record({
  attributes: texts,
  title: text,
  translationKey: text,
  shortcutKey: text,
  order: number,
  expanded: yesNo,
})

export const printOption = record({ templateUrl: text, shortcutKey: text, ...titles })

const criterion = { label: text, placeholder: text }
const columns = record({ fields: texts })

export const registrationConfig = record({
  defaultIdentifierPrefix: text,
  showEnterID: yesNo,
  readOnlyExtraIdentifiers: texts,
  showMiddleName: yesNo,
  showLastName: yesNo,
  isLastNameMandatory: yesNo,
  showCasteSameAsLastNameCheckbox: yesNo,
  dobMandatory: yesNo,
  showBirthTime: yesNo,
  disablePhotoCapture: yesNo,
  addressHierarchy: record({ showAddressFieldsTopDown: yesNo, strictAutocompleteFromLevel: text }),
  prepopulateFields: texts,
  patientInformation: byName((value, report, path) => {
    if (path.at(-1) === 'defaults') byName(anything)(value, report, path)
    else attributeSection(value, report, path)
  }),
  mandatoryPersonAttributes: texts,
  readOnlyFields: texts,
  autoCompleteFields: texts,
  fieldValidation: byName(record({ pattern, errorMessage: text })),
  showSaveConfirmDialog: yesNo,
  defaultVisitType: text,
  afterVisitSaveForwardUrl: text,
  patientSearch: record({
    searchByPatientIdentifier: yesNo,
    address: record({ ...criterion, field: text }),
    customAttributes: record({ ...criterion, fields: texts }),
    programAttributes: record({ ...criterion, field: text }),
  }),
  patientSearchResults: record({ address: columns, personAttributes: columns, programAttributes: columns }),
  searchByIdForwardUrl: text,
  printOptions: listOf(printOption),
  conceptSetUI: conceptFields,
})

/** Of the visit page: a concept set, or a form. */
export const visitSection = record({
  conceptName: text,
  formName: text,
  translationKey: text,
  title: text,
  required: yesNo,
  showIf: textOrTexts,
  showLatest: yesNo,
  conceptNames: texts,
})

export const nextStep = record({ display: text, forwardUrl: text, shortcutKey: text })

export const registrationFileKinds: FileKinds = {
  'app.json': appFile(registrationConfig),
  'extension.json': extensionFile({
    'org.zanvik.registration.navigation': byName(anything),
    'org.zanvik.registration.patient.search.result.action': byName(anything),
    'org.zanvik.registration.patient.next': nextStep,
    'org.zanvik.registration.conceptSetGroup.observations': visitSection,
  }),
}
