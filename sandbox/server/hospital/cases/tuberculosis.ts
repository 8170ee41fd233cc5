/*
 * Writes a course of tuberculosis treatment into a chart: the intake 120 days ago, three monthly
 * checks, and today's measurements without a progress form. It ends by linking the patient to the
 * first person of the population as a sibling.
 */
import { serverDate } from '../dates'
import { relationshipTypes } from '../registry'
import { type Chart, chosen, diagnosis, obs, vitals } from './chart'

/** Days ago, weight, temperature and doses missed. */
const CHECKS = [
  [90, 47.5, 37.8, 0],
  [60, 49, 37.2, 3],
  [30, 51.5, 36.9, 1],
] as const

const measured = (weight: number, temperature: number) => [
  obs('Nutrition', [obs('Weight', weight)]),
  vitals(82, temperature, 116, 74),
]

const progress = (missed: number, isCoughing: boolean) =>
  obs('Tuberculosis Progress', [obs('Doses Missed', missed), obs('Still Coughing', isCoughing)])

function begin(chart: Chart): void {
  // The intake and the referral letter share this one visit, so it is made once and passed to both
  // records.
  const [visit, when] = [chart.visit('OPD', 120, 120), chart.at(120)]
  // The first ten characters are the date in the server's own zone: 20:00 UTC is already 01:30 on
  // the next day there.
  const intake = obs('Tuberculosis Intake', [
    obs('Treatment Began On', serverDate(when).slice(0, 10)),
    chosen('Site of Disease', 'In the Lungs'),
    obs('Treated Before', false),
  ])
  chart.record(visit, when, {
    observations: [intake, ...measured(46, 38.6)],
    zanvikDiagnoses: [diagnosis('Tuberculosis of Lung', 'PRIMARY', 'CONFIRMED')],
  })
  chart.record(visit, chart.at(120, 20), {
    encounterType: 'Patient Document',
    observations: [obs('Referral Letter', [obs('Consultation Picture', 'samples/report.pdf')])],
  })
}

/** In the fifth month of his treatment, and waiting for today's check. */
export function writeTuberculosis(chart: Chart): void {
  const { hospital, patientUuid } = chart
  begin(chart)
  // The cough is still there 90 and 60 days ago and gone at the check 30 days ago.
  for (const [daysAgo, weight, temperature, missed] of CHECKS)
    chart.consultation(daysAgo, { observations: [progress(missed, daysAgo > 30), ...measured(weight, temperature)] })
  chart.record(chart.visit('OPD', 0), chart.at(0, 5), { observations: measured(53, 36.8) })
  const personOf = (uuid: string) => ({ uuid, display: String(hospital.patients.find(uuid)?.person.display) })
  // A list rather than a single type: if no type matched, no relationship would be made.
  const sibling = relationshipTypes.filter(({ aIsToB }) => aIsToB === 'Sibling')
  hospital.relationships.keep(
    personOf(patientUuid),
    sibling.map(relationshipType => ({ relationshipType, personB: personOf(hospital.population.uuidAt(0)) })),
  )
}
