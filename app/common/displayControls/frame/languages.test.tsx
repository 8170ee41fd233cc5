/*
 * Draws four controls, each alone on a clinical page whose texts are French, and checks the words
 * that the controls supply themselves. The texts are exchanged before the first drawing, and what
 * is drawn is gathered in the order of the controls.
 */
import { expect, it } from 'vitest'
import french from '../../../i18n/clinical/locale_fr.json'
import { InvestigationResults } from '../labResults/InvestigationResults'
import { ChronicTreatmentChart } from '../regimen/ChronicTreatmentChart'
import { TreatmentData } from '../treatment/TreatmentData'
import { AdmissionDetails } from '../visits/AdmissionDetails'
import { aClinic, longTerm } from './testControls'

it('says in the language of the page also what stands in no configuration', async () => {
  const { page, show } = await aClinic('online')
  Object.assign(page.$zanvikTranslate, { texts: french })
  const { uuid: patientUuid } = longTerm
  const controls = [
    <TreatmentData key="drugs" params={{ patientUuid, numberOfVisits: 2 }} />,
    <InvestigationResults key="results" params={{ patientUuid, numberOfVisits: 2 }} />,
    <ChronicTreatmentChart key="regimen" patient={longTerm} section={{ dashboardConfig: { drugs: ['Enalapril'] } }} />,
    <AdmissionDetails key="stay" visitSummary={{ uuid: '', admissionDetails: { date: '2026-03-01T09:30' } }} />,
  ]
  const shown: string[] = []
  // One at a time, since show() first clears away the last control.
  for (const control of controls) shown.push((await show(control)).text)
  // Patterns match by position: the first belongs to the drugs, the last to the admission.
  expect(shown).toEqual(
    [/Arrêté le \d/, /Échantillon du \d/, /Arrêt$/, /^Date d’admission/].map(text => expect.stringMatching(text)),
  )
})
