/*
 * Writes a patient with consultations 70 and 9 days ago and a visit today that has only vital
 * signs. The drug orders differ in shape: one without a duration, one for a retired drug, one with
 * its instructions as plain text.
 */
import { RETIRED_DRUG } from '../ordering/pharmacy'
import { uuidOf } from '../seed'
import { type Chart, conceptOf, diagnosis, drug, obs, vitals } from './chart'

/** Other programs write a sentence where this one writes JSON. */
function fromThePharmacy(name: string, days: number, administrationInstructions: string) {
  // Both levels are spread, so that only the instructions change and the rest of the dosing stays
  // as drug made it.
  const order = drug(name, days)
  return { ...order, dosingInstructions: { ...order.dosingInstructions, administrationInstructions } }
}

/** Takes several drugs for good, has had short courses beside them, and is waiting to be seen. */
export function writeTreated(chart: Chart): void {
  // Amlodipine for 60 days from here runs out 10 days ago, a day before the next consultation
  // orders it again at a higher dose.
  chart.consultation(70, {
    zanvikDiagnoses: [diagnosis('Hypertension', 'PRIMARY', 'CONFIRMED')],
    drugOrders: [
      { ...drug('Atenolol 50 mg Tablet', 30, { note: 'Not to be stopped suddenly.' }), duration: null },
      drug('Amlodipine 5 mg Tablet', 60),
      {
        ...drug(RETIRED_DRUG, 5),
        drug: { uuid: uuidOf('drug', RETIRED_DRUG), name: RETIRED_DRUG, form: 'Tablet' },
        concept: conceptOf('Paracetamol'),
      },
    ],
  })
  chart.consultation(9, {
    observations: [obs('Nutrition', [obs('Weight', 71), obs('Height', 168)])],
    drugOrders: [
      drug('Amlodipine 5 mg Tablet', 60, { dose: 1.5 }),
      drug('Metformin 500 mg Tablet', 30, { timesADay: 2 }),
      fromThePharmacy('Omeprazole 20 mg Capsule', 28, 'Half an hour before breakfast'),
      drug('Doxycycline 100 mg Capsule', 14, { units: 'Capsule(s)', timesADay: 2 }),
      drug('Paracetamol 500 mg Tablet', 3, { timesADay: 3 }),
    ],
  })
  chart.record(chart.visit('OPD', 0), chart.at(0), { observations: [vitals(76, 36.7, 148, 92)] })
}
