import { texts } from '../appFramework/settings/kinds'
import type { Markup } from '../page/markup/markup'
import { diagnoses, pivotTable, taking } from './controlKinds'
import { primaryDiagnosisFirst } from './diagnosis/primaryDiagnosisFirst'
import { ZanvikDiagnosis } from './diagnosis/ZanvikDiagnosis'
import { Hint } from './hint/Hint'
import { LatestObs } from './observation/LatestObs'
import { ShowObservation } from './observation/ShowObservation'
import { PivotTable } from './pivotTable/PivotTable'

/** How a control is told of its patient. */
export const OF_PATIENT = { about: 'patient.uuid' }
export const BY_UUID = { about: 'patientUuid' }

/** Lets the implementation's markup place the controls that both the registration and the clinical page have. */
export function registerRecordWidgets(markup: Markup): void {
  markup.registerFilters({ primaryDiagnosisFirst })
  markup.registerWidget('show-observation', ShowObservation, { needs: ['observation'] })
  markup.registerWidget('latest-obs', LatestObs, {
    ...BY_UUID,
    ...taking(texts, 'concept-names'),
    needs: ['concept-names'],
  })
  markup.registerWidget('zanvik-diagnosis', ZanvikDiagnosis, { ...BY_UUID, ...taking(diagnoses) })
  markup.registerWidget('pivot-table', PivotTable, {
    ...BY_UUID,
    ...taking(pivotTable),
    needs: ['config'],
    asAttribute: true,
  })
  markup.registerWidget('hint', Hint, { needs: ['concept-details'] })
}
