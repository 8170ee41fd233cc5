/** What the configuration files of the clinical page may hold. */
import { appFile, extensionFile, withParams } from '../../common/appFramework/settings/extensionKinds'
import {
  address,
  addressWith,
  anything,
  byNameOf,
  either,
  isRecord,
  type Kind,
  listOf,
  nameOf,
  namesOf,
  number,
  oneOf,
  oneOfWords,
  record,
  shortcut,
  text,
  texts,
  wholeNumber,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import type { FileKinds } from '../../common/appFramework/settings/usable'
import { conceptFields } from '../../common/conceptSet/concepts/conceptFieldKinds'
import { textOrTexts } from '../../common/displayControls/controlKinds'
import type { PatientContextSettings } from '../../common/displayControls/patient/patientContextController'
import type { ProgramDisplayConfig } from '../../common/records/program'
import { medicationFile } from './medicationKinds'
import { dashboardTab, tabFile, visitTab } from './sectionKinds'

const BOARDS = ['diagnosis', 'orders', 'treatment', 'investigation', 'disposition', 'consultation']
/**
 * The query is cut off before the comparison. A concept set group may have whatever name, but only
 * one part after the slash: "concept-set-group/a?b=1" passes, "concept-set-group/a/b" is held
 * against the fixed boards and refused.
 */
const boardAddress: Kind = (value, reader, path) => {
  const [address = ''] = String(value).split('?')
  if (!/^concept-set-group\/[^/]+$/.test(address))
    oneOf('concept-set-group/observations', ...BOARDS)(address, reader, path)
}

/** In seconds. */
const A_DAY = 86_400

/**
 * The settings that have a fixed name. Their keys also tell `program` which members can't be
 * attributes.
 */
const programSettings = record({
  showDetailsWithinDateRange: yesNo,
  patientInformation: record({ ageLimit: number }),
})
const programAttribute = record({ required: yesNo })
/** Beside its settings stand attributes by their names. */
const program: Kind = (value, reader, path) => {
  // The fixed settings are checked first, then the members left over. Only a record with
  // `required` in it is taken for an attribute, so `{ caseWorker: { required: true } }` is one and
  // a plain value is not.
  programSettings(value, reader, path)
  for (const [name, member] of Object.entries(value ?? {}))
    if (isRecord(member) && 'required' in member && !Object.hasOwn(programSettings.keys, name)) {
      // A wrong value is reported at the attribute itself, as in
      // `config.program.caseWorker.required`, but an unknown name at the record that holds it,
      // `config.program`.
      programAttribute(member, reader, [...path, name])
      reader.name('program attribute', name, path)
    }
}

/**
 * The keys here are compared with the documentation and with the names that the code asks for, so
 * a new setting needs all three. The interval of the network check is 0 or from 1000 to
 * 86,400,000, a day in milliseconds; 1 to 999 are refused.
 */
export const clinicalConfig = record({
  allowConsultationWhenNoOpenVisit: yesNo,
  allowOnlyCodedDiagnosis: yesNo,
  allowPatientSwitchOnConsultation: yesNo,
  showSaveConfirmDialog: yesNo,
  recentPatientsDuration: wholeNumber(0, 36_500),
  defaultVisitType: nameOf('visit type'),
  visitTypeForRetrospectiveEntries: nameOf('visit type'),
  diagnosisStatus: text,
  enableRadiologyOrderOptions: listOf(oneOfWords('Urgent', 'NeedsPrint')),
  otherInvestigationsMap: byNameOf('concept spelt', nameOf('order type')),
  obsIgnoreList: namesOf('concept'),
  quickPrints: yesNo,
  showFormsDate: yesNo,
  networkConnectivity: record({
    showNetworkStatusMessage: yesNo,
    networkStatusCheckInterval: either(wholeNumber(0, 0), wholeNumber(1000, A_DAY * 1000)),
    locales: listOf(record({ locale: text, css: text })),
  }),
  patientContext: record<PatientContextSettings>({
    personAttributes: namesOf('person attribute'),
    additionalPatientIdentifiers: namesOf('kind of number'),
    preferredIdentifier: nameOf('person attribute'),
  }),
  program,
  programDisplayControl: record<ProgramDisplayConfig>({
    programAttributes: namesOf('program attribute'),
    showProgramStateInTimeline: yesNo,
  }),
  conceptSetUI: conceptFields,
})

/**
 * `refreshTime` goes up to 86,400. `additionalParams` is taken in whatever form it has.
 */
export const patientList = record({
  searchHandler: text,
  additionalParams: anything,
  display: text,
  translationKey: text,
  forwardUrl: address,
  refreshTime: wholeNumber(0, A_DAY),
  view: oneOf('tile', 'tabular'),
  searchColumns: texts,
  showPrint: yesNo,
  printHtmlLocation: text,
})

/**
 * The second argument lists what can't be left out: a template without `conceptName` is a slip.
 */
export const template = record({ conceptName: text, default: yesNo, showIf: textOrTexts }, ['conceptName'])

/**
 * By the id of the extension point, then by the type that an extension there must have. The id
 * that ends in a dot serves for a whole family, such as `conceptSetGroup.observations`.
 */
const extensions = extensionFile({
  'org.zanvik.patient.search': { config: withParams(patientList) },
  'org.zanvik.clinical.consultation.board': { link: record({ url: boardAddress }, ['url']) },
  'org.zanvik.clinical.conceptSetGroup.': { config: withParams(template) },
  'org.zanvik.clinical.treatment.links': {
    link: record({ url: addressWith('patient_ref', 'location_ref'), shortcutKey: shortcut }),
  },
})

/**
 * By the name of the file. Dashboard and visit share the form of their tabs and differ in the
 * sections within.
 */
export const clinicalFileKinds: FileKinds = {
  'app.json': appFile(clinicalConfig),
  'extension.json': extensions,
  'dashboard.json': tabFile(dashboardTab),
  'visit.json': tabFile(visitTab),
  'medication.json': medicationFile,
}
