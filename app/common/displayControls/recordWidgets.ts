import type { Markup } from '../page/markup/markup'
import { primaryDiagnosisFirst } from './diagnosis/primaryDiagnosisFirst'
import { ZanvikDiagnosis } from './diagnosis/ZanvikDiagnosis'
import { Hint } from './hint/Hint'
import { LatestObs } from './observation/LatestObs'
import { ShowObservation } from './observation/ShowObservation'
import { ZanvikObservation } from './observation/ZanvikObservation'
import { PivotTable } from './pivotTable/PivotTable'

/** Lets the implementation's markup place the controls that both the registration and the clinical page have. */
export function registerRecordWidgets(markup: Markup): void {
  markup.registerFilters({ primaryDiagnosisFirst })
  markup.registerWidget('zanvik-observation', ZanvikObservation)
  markup.registerWidget('show-observation', ShowObservation)
  markup.registerWidget('latest-obs', LatestObs)
  markup.registerWidget('zanvik-diagnosis', ZanvikDiagnosis)
  markup.registerWidget('pivot-table', PivotTable, { asAttribute: true })
  markup.registerWidget('hint', Hint)
}
