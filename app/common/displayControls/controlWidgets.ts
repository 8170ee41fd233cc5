/*
 * Ties the names that markup may use to the React controls and text filters behind them. A
 * registration pairs a tag name with a component and with options: which attributes it needs, whom
 * it is about, and, through `taking`, which kind an attribute has to satisfy. The kinds come from
 * `controlKinds`, so a setting that a control newly reads has to be added there as well. One call
 * with the markup registers everything, the record widgets first.
 */
import { record } from '../appFramework/settings/kinds'
import { ObservationValueMapper } from '../domain/observationValueMapper'
import type { Markup } from '../page/markup/markup'
import {
  flowSheet,
  labResults,
  links,
  observations,
  orders,
  profile,
  regimen,
  taking,
  titledGraph,
  treatments,
} from './controlKinds'
import { decimalFilter } from './decimalFilter'
import { ZkDocuments } from './documents/ZkDocuments'
import { EditObservationInMarkup } from './editObservation/EditObservationInMarkup'
import { ObsToObsFlowSheet } from './flowSheet/ObsToObsFlowSheet'
import { FormsTable } from './forms/FormsTable'
import { ObservationGraph } from './graph/ObservationGraph'
import { InvestigationResults } from './labResults/InvestigationResults'
import { NavigationLinks } from './navigationLinks/NavigationLinks'
import { ObservationData } from './observation/ObservationData'
import { ObservationSection } from './observation/ObservationSection'
import { OrdersControl } from './orders/OrdersControl'
import { PacsOrders } from './orders/PacsOrders'
import { PatientContext } from './patient/PatientContext'
import { PatientProfile } from './patient/PatientProfile'
import { booleanFilter, titleCase } from './patient/patientTexts'
import { Programs } from './programs/Programs'
import { BY_UUID, OF_PATIENT, registerRecordWidgets } from './recordWidgets'
import { ChronicTreatmentChart } from './regimen/ChronicTreatmentChart'
import { DrugOrderDetails } from './regimen/DrugOrderDetails'
import { Prescription } from './treatment/Prescription'
import { TreatmentData } from './treatment/TreatmentData'
import { AdmissionDetails } from './visits/AdmissionDetails'
import { Disposition } from './visits/Disposition'
import { VisitsTable } from './visits/VisitsTable'

/**
 * Null and undefined become an empty text, also when the mapper returns them, while 0 stays '0'.
 * The mapper gets a shallow copy, so fields that it sets on its argument do not reach the caller's
 * observation.
 */
const observationValue = (observation?: object | null) =>
  String((observation && ObservationValueMapper.map({ ...observation })) ?? '')

/** Lets the implementation's markup place every control of the clinical page. Harmless to repeat. */
export function registerControlWidgets(markup: Markup): void {
  registerRecordWidgets(markup)
  // The shorthand makes these identifiers the filter names in markup: renaming an import here
  // would break the markup that uses it.
  markup.registerFilters({ booleanFilter, decimalFilter, observationValue, titleCase })
  // Markup depends on the tag name, not on the component's name. `needs` stands after the spread,
  // so it would replace a `needs` from the shared options, not add to it.
  markup.registerWidget('admission-details', AdmissionDetails, { ...BY_UUID, needs: ['visit-summary'] })
  // The regimen settings lie in the section under `dashboardConfig`, hence the record around the
  // kind. `taking` adds only `objections`, so the spread leaves `needs` as it is.
  markup.registerWidget('chronic-treatment-chart', ChronicTreatmentChart, {
    ...OF_PATIENT,
    needs: ['section'],
    ...taking(record({ dashboardConfig: regimen }), 'section'),
  })
  markup.registerWidget('disposition', Disposition, { ...BY_UUID, needs: ['params'] })
  markup.registerWidget('drug-order-details', DrugOrderDetails, { ...OF_PATIENT, needs: ['section'] })
  markup.registerWidget('edit-observation', EditObservationInMarkup, { needs: ['observation', 'concept-set-name'] })
  markup.registerWidget('forms-table', FormsTable, { ...OF_PATIENT, needs: ['section'] })
  // The patient is found inside `params`, so `about` is a path and not the name of an attribute.
  // The same `params` object is checked as lab result settings.
  markup.registerWidget('investigation-results', InvestigationResults, {
    about: 'params.patientUuid',
    ...taking(labResults, 'params'),
  })
  markup.registerWidget('navigation-links', NavigationLinks, { needs: ['params'], ...taking(links, 'params') })
  markup.registerWidget('obs-to-obs-flow-sheet', ObsToObsFlowSheet, {
    ...OF_PATIENT,
    needs: ['section'],
    ...taking(record({ dashboardConfig: flowSheet }), 'section'),
  })
  markup.registerWidget('observation-data', ObservationData, { needs: ['observation'] })
  // `params` is checked with titles at its top and the graph settings under `config`.
  markup.registerWidget('observation-graph', ObservationGraph, {
    ...BY_UUID,
    needs: ['params'],
    ...taking(titledGraph, 'params'),
  })
  // Without a second argument `taking` checks the attribute `config`. That one is not listed in
  // `needs`, and a missing value raises no objection, so the control can be placed without it.
  // `section` is needed, but its content is not checked here.
  markup.registerWidget('orders-control', OrdersControl, {
    ...OF_PATIENT,
    needs: ['order-type', 'section'],
    ...taking(orders),
  })
  // Shares the `orders` kind with `orders-control`, so a change to that kind affects both tags.
  markup.registerWidget('pacs-orders', PacsOrders, {
    ...OF_PATIENT,
    needs: ['order-type', 'section'],
    ...taking(orders),
  })
  markup.registerWidget('patient-context', PatientContext, OF_PATIENT)
  markup.registerWidget('patient-profile', PatientProfile, { ...BY_UUID, ...taking(profile) })
  markup.registerWidget('prescription', Prescription, { ...OF_PATIENT, asAttribute: true })
  markup.registerWidget('programs', Programs, OF_PATIENT)
  // Like `investigation-results`, this takes patient and settings from one `params` object.
  markup.registerWidget('treatment-data', TreatmentData, {
    about: 'params.patientUuid',
    ...taking(treatments, 'params'),
  })
  markup.registerWidget('visits-table', VisitsTable, BY_UUID)
  // Takes settings in `config`, checked as observation settings, whereas `observation-data` is
  // handed an observation and has no check here.
  markup.registerWidget('zanvik-observation', ObservationSection, { ...OF_PATIENT, ...taking(observations) })
  markup.registerWidget('zk-documents', ZkDocuments, { ...OF_PATIENT, needs: ['encounter-type'] })
}
