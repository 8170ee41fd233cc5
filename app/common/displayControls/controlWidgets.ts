import type { Markup } from '../page/markup/markup'
import { decimalFilter } from './decimalFilter'
import { ZkDocuments } from './documents/ZkDocuments'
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
import { Programs } from './programs/Programs'
import { registerRecordWidgets } from './recordWidgets'
import { ChronicTreatmentChart } from './regimen/ChronicTreatmentChart'
import { DrugOrderDetails } from './regimen/DrugOrderDetails'
import { Prescription } from './treatment/Prescription'
import { TreatmentData } from './treatment/TreatmentData'
import { AdmissionDetails } from './visits/AdmissionDetails'
import { Disposition } from './visits/Disposition'
import { VisitsTable } from './visits/VisitsTable'

/** Lets the implementation's markup place every control of the clinical page. Harmless to repeat. */
export function registerControlWidgets(markup: Markup): void {
  registerRecordWidgets(markup)
  markup.registerFilters({ decimalFilter })
  markup.registerWidget('admission-details', AdmissionDetails)
  markup.registerWidget('chronic-treatment-chart', ChronicTreatmentChart)
  markup.registerWidget('disposition', Disposition)
  markup.registerWidget('drug-order-details', DrugOrderDetails)
  markup.registerWidget('forms-table', FormsTable)
  markup.registerWidget('investigation-results', InvestigationResults)
  markup.registerWidget('navigation-links', NavigationLinks)
  markup.registerWidget('obs-to-obs-flow-sheet', ObsToObsFlowSheet)
  markup.registerWidget('observation-data', ObservationData)
  markup.registerWidget('observation-graph', ObservationGraph)
  markup.registerWidget('orders-control', OrdersControl)
  markup.registerWidget('pacs-orders', PacsOrders)
  markup.registerWidget('patient-context', PatientContext)
  markup.registerWidget('patient-profile', PatientProfile)
  markup.registerWidget('prescription', Prescription, { asAttribute: true })
  markup.registerWidget('programs', Programs)
  markup.registerWidget('treatment-data', TreatmentData)
  markup.registerWidget('visits-table', VisitsTable)
  markup.registerWidget('zanvik-observation', ObservationSection)
  markup.registerWidget('zk-documents', ZkDocuments)
}
