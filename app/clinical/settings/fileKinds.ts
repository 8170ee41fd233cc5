/** What the configuration files of the clinical page may hold. */
import { appFile, extensionFile } from '../../common/appFramework/settings/extensionKinds'
import {
  anything,
  byName,
  either,
  listOf,
  number,
  oneOf,
  record,
  text,
  texts,
  wholeNumber,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import type { FileKinds } from '../../common/appFramework/settings/usable'
import { conceptFields } from '../../common/conceptSet/concepts/conceptFieldKinds'
import { textOrTexts } from '../../common/displayControls/controlKinds'
import type { PatientContextSettings } from '../../common/displayControls/patient/patientContextController'
import { medicationFile } from './medicationKinds'
import { dashboardTab, tabFile, visitTab } from './sectionKinds'

/** In seconds. */
const A_DAY = 86_400

export const clinicalConfig = record({
  allowConsultationWhenNoOpenVisit: yesNo,
  allowOnlyCodedDiagnosis: yesNo,
  allowPatientSwitchOnConsultation: yesNo,
  showSaveConfirmDialog: yesNo,
  recentPatientsDuration: number,
  defaultVisitType: text,
  visitTypeForRetrospectiveEntries: text,
  diagnosisStatus: text,
  enableRadiologyOrderOptions: texts,
  otherInvestigationsMap: byName(text),
  obsIgnoreList: texts,
  quickPrints: yesNo,
  showFormsDate: yesNo,
  networkConnectivity: record({
    showNetworkStatusMessage: yesNo,
    networkStatusCheckInterval: either(wholeNumber(0, 0), wholeNumber(1000, A_DAY * 1000)),
    locales: listOf(record({ locale: text, css: text })),
  }),
  patientContext: record<PatientContextSettings>({
    personAttributes: texts,
    additionalPatientIdentifiers: texts,
    preferredIdentifier: text,
  }),
  program: record({ showDetailsWithinDateRange: yesNo, patientInformation: record({ ageLimit: number }) }),
  programDisplayControl: record({ showProgramStateInTimeline: yesNo }),
  conceptSetUI: conceptFields,
})

export const patientList = record({
  searchHandler: text,
  additionalParams: anything,
  display: text,
  translationKey: text,
  forwardUrl: text,
  refreshTime: wholeNumber(0, A_DAY),
  view: oneOf('tile', 'tabular'),
  searchColumns: texts,
  showPrint: yesNo,
  printHtmlLocation: text,
})

export const template = record({ conceptName: text, default: yesNo, showIf: textOrTexts })

const extensions = extensionFile({
  'org.zanvik.patient.search': patientList,
  'org.zanvik.clinical.consultation.board': byName(anything),
  'org.zanvik.clinical.conceptSetGroup.': template,
  'org.zanvik.clinical.treatment.links': byName(anything),
})

export const clinicalFileKinds: FileKinds = {
  'app.json': appFile(clinicalConfig),
  'extension.json': extensions,
  'dashboard.json': tabFile(dashboardTab),
  'visit.json': tabFile(visitTab),
  'medication.json': medicationFile,
}
