/** What `dashboard.json` and `visit.json` may say, by the type of a section. */
import {
  asWhole,
  byName,
  count,
  type Kind,
  listed,
  nameOf,
  namesOf,
  number,
  oneOf,
  record,
  shortcut,
  text,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import {
  diagnoses,
  flowSheet,
  graph,
  labResults,
  links,
  observations,
  orders,
  pivotTable,
  profile,
  regimen,
  titledGraph,
  treatments,
} from '../../common/displayControls/controlKinds'
import type { Printing, Tab } from '../tabs/tabConfig'

/**
 * From the type of a section to its settings, and from each setting to its kind.
 */
type SectionKinds = Readonly<Record<string, Readonly<Record<string, Kind>>>>

const visits = record({ maximumNoOfVisits: count })
const template = record({ template: text }, ['template'])
/**
 * What only the expanded view can show besides, for observations and disease templates.
 */
const more = { pivotTable, observationGraph: titledGraph }
/**
 * For types whose two views take the same settings. Where they differ, the two are written out
 * below.
 */
const both = (kind: Kind) => ({ dashboardConfig: kind, expandedViewConfig: kind })
const disposition = { numberOfVisits: count, showDetailsButton: yesNo }
const disease = { showGroupDateTime: yesNo, showDetailsButton: yesNo }

/**
 * `observationSection` is the name for sections marked with `isObservation`. Settings stand
 * directly in the section here, beside its type. `satisfies` checks the form and yet keeps the
 * exact types as keys. The documentation is tested against this record, so a new type or setting
 * needs its place in the table there.
 */
export const dashboardSectionKeys = {
  observationSection: { dashboardConfig: observations, expandedViewConfig: record({ ...observations.keys, ...more }) },
  patientInformation: profile.keys,
  diagnosis: { ...diagnoses.keys, showRuledOutDiagnoses: yesNo },
  treatment: both(treatments),
  labOrders: {
    dashboardConfig: labResults,
    expandedViewConfig: record({ ...labResults.keys, observationGraph: titledGraph }),
  },
  visits: { dashboardConfig: visits },
  programs: {},
  disposition,
  admissionDetails: { showDetailsButton: yesNo },
  forms: { dashboardConfig: visits, formGroup: namesOf('concept') },
  observationGraph: { config: graph },
  flowSheet: { dashboardConfig: pivotTable, allFlowSheetDetails: pivotTable, rotateInPrint: yesNo },
  obsToObsFlowSheet: {
    ...both(flowSheet),
    headingConceptSource: nameOf('concept source'),
    dataConceptSource: nameOf('concept source'),
    rotateInPrint: yesNo,
  },
  chronicTreatmentChart: { ...both(regimen), headingConceptSource: nameOf('concept source'), rotateInPrint: yesNo },
  drugOrderDetails: {
    dashboardConfig: record({ drugConceptSet: nameOf('concept'), showOnlyActive: yesNo, showDetailsButton: yesNo }),
  },
  ordersControl: { orderType: nameOf('order type'), ...both(orders) },
  pacsOrders: { orderType: nameOf('order type'), dashboardConfig: orders },
  radiology: {},
  diseaseTemplate: {
    templateName: nameOf('concept'),
    dashboardConfig: record(disease),
    expandedViewConfig: record({ ...disease, ...more }),
  },
  navigationLinksControl: links.keys,
  custom: { config: template },
} satisfies SectionKinds

/** The keys of `config`. */
export const visitSectionKeys = {
  patientInformation: profile.keys,
  observation: observations.keys,
  diagnosis: diagnoses.keys,
  treatment: treatments.keys,
  investigationResult: labResults.keys,
  disposition,
  admissionDetails: { showDetailsButton: yesNo },
  observationGraph: graph.keys,
  pivotTable: pivotTable.keys,
  order: { orderType: nameOf('order type'), ...orders.keys },
  pacsOrders: { orderType: nameOf('order type'), ...orders.keys },
  radiology: {},
  patientFiles: {},
  custom: template.keys,
} satisfies SectionKinds

/**
 * What a section may say whatever its type; `inDashboard` checks the settings of the type
 * separately.
 */
export const dashboardSection = record({
  type: text,
  translationKey: text,
  title: text,
  displayOrder: number,
  displayType: oneOf('Full-Page', 'Half-Page', 'LAYOUT_75_25', 'LAYOUT_25_75'),
  showOnlyInPrint: yesNo,
  isObservation: yesNo,
})

/**
 * A visit's section has no display type and no flag for print or observations.
 */
export const visitSection = record({ type: text, translationKey: text, title: text, displayOrder: number })

interface Section {
  readonly type?: string
  readonly isObservation?: boolean
}

/** Without these a section of the dashboard stays blank. */
const NEEDED: Readonly<Record<string, readonly string[]>> = {
  custom: ['config'],
  diseaseTemplate: ['templateName'],
  disposition: ['numberOfVisits'],
  flowSheet: ['dashboardConfig'],
}

/** A type may be called as what every object has. */
const ofType = <T>(all: Readonly<Record<string, T>>, type = '') => (Object.hasOwn(all, type) ? all[type] : undefined)

/**
 * An unknown or absent type gives a record without keys instead of an exception, so the check can
 * go on.
 */
const keysOf = (all: SectionKinds, type: string | undefined, needed?: readonly string[]) =>
  record(ofType(all, type) ?? {}, needed)

/** A slip in one of these leaves the rest as it was meant. */
const APART = ['translationKey', 'title', 'displayOrder', 'displayType', 'showOnlyInPrint', 'showLinks']

const inDashboard = asWhole((value, reader, path) => {
  // The section may be null or a mere text in a broken file. Without the empty record, taking null
  // apart would throw.
  const { type, isObservation } = (value ?? {}) as Section
  dashboardSection(value, reader, path)
  // The flag wins over a type that is written beside it. The settings and the list of needed ones
  // are both looked up by this result.
  const kind = isObservation ? 'observationSection' : type
  keysOf(dashboardSectionKeys, kind, ofType(NEEDED, kind))(value, reader, path)
}, APART)

const inVisit = asWhole((value, reader, path) => {
  visitSection(value, reader, path)
  // In a visit the settings stand one level deeper than on the dashboard, under `config`, and so
  // the kind is wrapped once more.
  record({ config: keysOf(visitSectionKeys, (value as Section | null)?.type) })(value, reader, path)
}, APART)

/**
 * Shared by the tabs of both files through `tab`.
 */
export const printing = record<Printing>({
  title: text,
  header: text,
  logo: text,
  label: text,
  shortcutKey: shortcut,
  showNameAndImage: yesNo,
})

const tab = { translationKey: text, dashboardName: text, title: text, displayByDefault: yesNo, printing }
/**
 * The omitted `label` and `display` are no settings, though a tab has them. For the rest, the type
 * argument keeps the kinds in step with `Tab`.
 */
export const dashboardTab = record<Omit<Tab, 'label' | 'display'> & { maxRecentlyViewedPatients: number }>({
  ...tab,
  maxRecentlyViewedPatients: count,
  sections: listed(inDashboard),
})
/**
 * Has `defaultSections` in place of the limit for patients seen of late.
 */
export const visitTab = record<Omit<Tab, 'label' | 'display'> & { defaultSections: boolean }>({
  ...tab,
  defaultSections: yesNo,
  sections: listed(inVisit),
})

/** Tabs by names that mean nothing, beside a setting of the file itself. */
export const tabFile = (each: Kind): Kind =>
  byName((value, reader, path) => {
    // This key stands at the level of the tabs, but holds no tab. Checked like one, its `true`
    // would be reported as a slip.
    if (path.at(-1) !== 'shouldOverRideConfig') each(value, reader, path)
  })
