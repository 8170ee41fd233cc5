/** What the controls read of their settings. */
import {
  addressWith,
  count,
  DEAF,
  either,
  identifier,
  type Kind,
  listOf,
  nameOf,
  namesOf,
  number,
  oneOf,
  oneOfWords,
  record,
  text,
  texts,
  yesNo,
} from '../appFramework/settings/kinds'
import type { Titled } from '../i18n/titleTranslate'
import type { DiagnosisConfig } from './diagnosis/diagnosisController'
import type { FlowSheetConfig } from './flowSheet/flowSheetController'
import type { GraphSettings } from './graph/observationGraphConfig'
import type { LinkSettings } from './navigationLinks/NavigationLinks'
import type { ObservationConfig } from './observation/observationController'
import type { OrdersConfig } from './orders/ordersController'
import type { ProfileConfig } from './patient/patientProfileController'
import type { PivotConfig } from './pivotTable/pivotTableService'
import type { RegimenConfig } from './regimen/regimenController'
import type { TreatmentSettings } from './treatment/treatmentController'

/**
 * `satisfies` makes the compiler demand exactly the keys of `Titled`, while each entry keeps the
 * type of its own kind. The object is plain, so that it can be spread into a record, as
 * `titledGraph` does.
 */
export const titles = {
  translationKey: text,
  dashboardName: text,
  title: text,
  label: text,
  display: text,
} satisfies Record<keyof Titled, unknown>

export const observations = record<ObservationConfig>({
  conceptNames: namesOf('concept'),
  numberOfVisits: count,
  scope: oneOf('latest', 'initial'),
  obsIgnoreList: namesOf('concept'),
  persistOrderOfConcepts: yesNo,
  showGroupDateTime: yesNo,
  showDetailsButton: yesNo,
  observationUuid: identifier,
  encounterUuid: identifier,
})

/**
 * Orders accept whatever observations accept, through the spread of `keys`: a setting added there
 * is accepted here too.
 */
export const orders = record<OrdersConfig>({
  ...observations.keys,
  showHeader: yesNo,
  pacsImageUrl: addressWith('patientID', 'orderNumber'),
})

/**
 * The normal range is left out of the type, so it is no setting of a graph. The x axis takes one
 * of two fixed words or the name of a concept.
 */
export const graph = record<Omit<GraphSettings, 'lowNormal' | 'hiNormal'>>({
  yAxisConcepts: namesOf('concept'),
  xAxisConcept: either(oneOfWords('Age', 'observationDateTime'), nameOf('concept')),
  numberOfVisits: count,
  referenceData: text,
  unit: text,
})

export const pivotTable = record<PivotConfig>({
  label: text,
  groupBy: oneOf('visits', 'encounters'),
  obsConcepts: namesOf('concept'),
  labConcepts: namesOf('concept'),
  drugConcepts: namesOf('concept'),
  numberOfVisits: count,
  initialCount: count,
  latestCount: count,
})

export const flowSheet = record<FlowSheetConfig>({
  templateName: nameOf('concept'),
  groupByConcept: nameOf('concept'),
  orderByConcept: nameOf('concept'),
  conceptNames: namesOf('concept'),
  numberOfVisits: count,
  initialCount: count,
  latestCount: count,
  type: text,
  isEditable: yesNo,
  pivotOn: oneOf('column', 'row'),
})

export const regimen = record<RegimenConfig>({ drugs: namesOf('concept') })

/**
 * The title keys are taken out of the type; a record that should accept them has to spread
 * `titles` as well.
 */
export const diagnoses = record<Omit<DiagnosisConfig, keyof Titled>>({
  showCertainty: yesNo,
  showOrder: yesNo,
  showDetailsButton: yesNo,
})

/**
 * No settings type is named here, so the compiler does not compare these keys with what the
 * control reads. Change both together.
 */
export const labResults = record({
  numberOfVisits: count,
  initialAccessionCount: count,
  latestAccessionCount: count,
  showChart: yesNo,
  showTable: yesNo,
  showNormalLabResults: yesNo,
  showAccessionNotes: yesNo,
  showDetailsButton: yesNo,
  noLabOrdersMessage: text,
})

/**
 * The patient and the visits belong to the control's type but are not among the settings described
 * here.
 */
export const treatments = record<Omit<TreatmentSettings, keyof Titled | 'patientUuid' | 'visitUuids'>>({
  numberOfVisits: count,
  showOtherActive: yesNo,
  showListView: yesNo,
  showFlowSheet: yesNo,
  showRoute: yesNo,
  showDrugForm: yesNo,
  showDetailsButton: yesNo,
  showProvider: yesNo,
})

export const profile = record<ProfileConfig>({
  addressFields: namesOf('address field'),
  ageLimit: number,
  showDOB: yesNo,
  patientAttributes: namesOf('person attribute'),
})

export const links = record<Omit<LinkSettings, keyof Titled>>({
  showLinks: listOf(oneOf('home', 'visit', 'inpatient', 'enrolment', 'visitAttribute', 'registration')),
  customLinks: listOf(
    record({ url: addressWith('patientUuid', 'visitUuid'), translationKey: text, title: text, label: text }, ['url']),
  ),
})

/**
 * Titles lie at the top and the graph's own settings one level down, under `config`.
 */
export const titledGraph = record({ ...titles, config: graph })
export const textOrTexts = either(text, texts)

/**
 * Runs a kind over a value only to hear its complaints; `DEAF` stands in for the other listeners.
 * The path is added to the message: 'a number' at `ageLimit` reads 'a number is expected in
 * ageLimit', and an empty path adds nothing.
 */
function objectionTo(value: unknown, kind: Kind): string | undefined {
  const slips: string[] = []
  const slip = (expected: string, path: readonly string[]) =>
    slips.push([`${expected} is expected`, ...path].join(' in '))
  // Null and undefined raise no objection, so an attribute without a value passes. An empty text,
  // 0 and false are still checked.
  if (value != null) kind(value, { ...DEAF, slip }, [])
  // Only the first slip is told; undefined means that the value is accepted.
  return slips[0]
}

/** For a control that markup may place: what an attribute of it may hold. */
export const taking = (kind: Kind, attribute = 'config') => ({
  objections: { [attribute]: (value: unknown) => objectionTo(value, kind) },
})
