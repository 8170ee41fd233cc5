/*
 * Writes the stay of one inpatient: admission with orders and a bed, an X-ray and its reading, a
 * change of drugs and two laboratory samples. Later steps refer to orders by the uuids they got
 * when the admission was saved, so the admission must come first.
 */
import type { VisitRecord } from '../../../../app/common/records/encounter'
import { type Chart, conceptOf, diagnosis, drug, obs, vitals } from './chart'

/**
 * The constant type keeps 2 as a literal, which the dosing demands. Seven days of it make 10 × 2 ×
 * 7 = 140 ml.
 */
const INJECTION = { units: 'ml', dose: 10, route: 'Intravenous', timesADay: 2 } as const

function admit(chart: Chart, stay: VisitRecord) {
  const first = chart.record(stay, chart.at(4), {
    observations: [vitals(118, 39.4, 104, 66, 6)],
    zanvikDiagnoses: [
      diagnosis('Pneumonia', 'PRIMARY', 'CONFIRMED', { comments: 'Right lower lobe.' }),
      diagnosis('Tuberculosis of Lung', 'SECONDARY', 'PRESUMED', {
        diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' },
      }),
    ],
    drugOrders: [drug('Ceftriaxone 1 g Injection', 7, INJECTION), drug('Ibuprofen 400 mg Tablet', 5, { timesADay: 3 })],
    orders: [{ concept: conceptOf('X-Ray Chest') }, { concept: conceptOf('X-Ray Spine') }],
    disposition: {
      code: 'ADMIT',
      conceptName: 'Admit Patient',
      additionalObs: [obs('Disposition Note', 'Needs oxygen.')],
    },
  })
  chart.record(stay, chart.at(4, 30), { encounterType: 'ADMISSION' })
  // The bed belongs to the visit, not to the patient.
  chart.hospital.beds.set(stay.uuid, { ward: 'General Ward', bedNumber: 'G-12' })
  return first
}

/** In hospital for four days now. One X-ray has been taken and read, another is still awaited. */
export function writeInpatient(chart: Chart): void {
  const stay = chart.visit('IPD', 4)
  // Picked by position: the first order and the second drug above. Reordering those lists would
  // tie the reading and the stop to others.
  const { orders: [chest] = [], drugOrders: [, ibuprofen] = [] } = admit(chart, stay)
  chart.record(stay, chart.at(4, 60), {
    encounterType: 'RADIOLOGY',
    observations: [
      obs('X-Ray Chest', [
        obs('Consultation Picture', 'samples/chest.svg'),
        obs('Consultation Picture', 'samples/report.pdf'),
      ]),
    ],
  })
  // Bound below to the chest order only, so the spine stays without a result.
  const reading = obs('Radiology Result', [obs('Impression', 'Shadow over the right lower lobe.\nNo fluid.')])
  chart.record(stay, chart.at(3), {
    observations: [vitals(104, 38.6, 110, 70, 4), { ...reading, orderUuid: chest?.uuid }],
  })
  // The copied activation date is cleared because it lies two days before the encounter that stops
  // the drug, and the pharmacy refuses a stop dated before its encounter. The five-day course is
  // still running then.
  const stop = { ...ibuprofen, dateActivated: null, previousOrderUuid: ibuprofen?.uuid }
  chart.record(stay, chart.at(2), {
    observations: [vitals(96, 37.9, 112, 72, 2)],
    drugOrders: [{ ...stop, action: 'DISCONTINUE' }, drug('Paracetamol 500 mg Tablet', 5, { timesADay: 3 })],
  })
  chart.record(stay, chart.at(0), { observations: [vitals(84, 37.1, 118, 76)] })
  chart.tested(chart.at(4, 45), { Haemoglobin: 13.1, 'White Cell Count': 18400, 'Platelet Count': 310000 })
  chart.tested(chart.at(1), { 'White Cell Count': 10200, 'Sputum for AFB': { result: 'Negative', referredOut: true } })
}
