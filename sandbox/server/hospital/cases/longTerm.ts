/*
 * Writes fourteen months of consultations and blood tests for one patient into a chart, oldest
 * month first. Each turn of the loop joins a monthly base of vital signs, weight and metformin to
 * what extrasOf gives for that month. Months must be written in falling order, since month 0 reads
 * back the enalapril order that month 1 has stored.
 */
import type { EncounterTransaction } from '../../../../app/common/records/encounter'
import { serverDate } from '../dates'
import { Dice } from '../seed'
import { type Chart, chosen, diagnosis, drug, obs, vitals } from './chart'

const MONTHS = 14

const onForm = (path: string) => ({ formNamespace: 'Zanvik', formFieldPath: `Case History.1/${path}` })

const history = [
  chosen('Chief Complaint', 'Joint Pain', onForm('3-1/1-0')),
  chosen('Chief Complaint', 'Weakness', onForm('3-0/1-0')),
  obs('History Notes', 'Tired since the harvest.\nSleeps badly.', onForm('4-0')),
  chosen('Tobacco Use', 'In the past', onForm('5-0')),
  obs('Allergies Known', false, onForm('7-0')),
]

/**
 * An ulcer wider than 2 counts as infected: 2.5 in month 1 does, 1.5 in month 0 no longer does.
 */
const review = (width: number) =>
  obs('Chronic Care Review', [
    obs('Diagnosed In', '2019-03-01'),
    obs('Foot Check', [chosen('Left Foot', 'Numb'), chosen('Right Foot', 'Feels Touch')]),
    obs('Ulcer', [
      chosen('Ulcer Site', 'Heel'),
      obs('Ulcer Width', width, { comment: 'Measured after cleaning.' }),
      obs('Ulcer Infected', width > 2),
      obs('Ulcer Picture', 'samples/heel.svg'),
    ]),
    chosen('Advice Topics', 'Diet'),
    chosen('Advice Topics', 'Foot Care'),
    obs('Weeks to Next Review', 4),
  ])

/** What sets some months apart, by how many months ago they were. */
function extrasOf(month: number, chart: Chart): Partial<EncounterTransaction> {
  if (month === MONTHS - 1) return { zanvikDiagnoses: [diagnosis('Diabetes Mellitus', 'PRIMARY', 'CONFIRMED')] }
  if (month === 6) return { zanvikDiagnoses: [diagnosis('Hypertension', 'SECONDARY', 'PRESUMED')] }
  if (month === 1)
    return { observations: [review(2.5)], drugOrders: [drug('Enalapril 5 mg Tablet', 90, { dose: 0.5 })] }
  if (month > 0) return {}
  // Enalapril is the last order here only because month 1 lists it after metformin; a drug added
  // behind it there would be stopped in its place.
  const enalapril = chart.hospital.encounters.of(chart.patientUuid)[0]?.drugOrders?.at(-1)
  // The null must follow the spread, or the stop would keep the old activation date.
  const stop = { ...enalapril, dateActivated: null, previousOrderUuid: enalapril?.uuid }
  const amlodipine = (days: number) =>
    drug('Amlodipine 5 mg Tablet', days, { note: 'In place of enalapril, which made her cough.' })
  // Ten days counted from this visit, 5 days ago, end 5 days from now, which is where the
  // twenty-day course is scheduled to begin.
  return {
    observations: [review(1.5), ...history],
    drugOrders: [
      { ...stop, action: 'DISCONTINUE' },
      amlodipine(10),
      { ...amlodipine(20), scheduledDate: serverDate(chart.at(-5, 1)) },
    ],
    disposition: { code: 'HOME', conceptName: 'Home Care' },
  }
}

const metformin = drug('Metformin 500 mg Tablet', 30, { timesADay: 2 })

/** Comes every month for her sugar and her blood pressure. */
export function writeLongTerm(chart: Chart): void {
  for (let month = MONTHS - 1; month >= 0; month--) {
    const [dice, daysAgo] = [new Dice('long-term', month), month * 30 + 5]
    const { observations = [], drugOrders = [], ...extras } = extrasOf(month, chart)
    const pressure = [128 + month * 2 + dice.number(0, 8), 80 + month] as const
    const weight = obs('Nutrition', [obs('Weight', 66 + month / 2), obs('Height', 154)])
    // Metformin from month 1, 35 days ago, expires at `at(5, -1)`, just before month 0 renews it,
    // so the monthly orders don't overlap.
    chart.consultation(daysAgo, {
      ...extras,
      observations: [vitals(month ? dice.number(68, 104) : 72, 36.8, ...pressure), weight, ...observations],
      drugOrders: [{ ...metformin, autoExpireDate: serverDate(chart.at(daysAgo - 30, -1)) }, ...drugOrders],
    })
    const sugar = { 'Blood Sugar Fasting': 100 + month * 6 + dice.number(0, 5) }
    // Months 3, 6, 9 and 12 add the kidney values; month 0 gets its results after the loop
    // instead.
    if (month > 0) chart.tested(chart.at(daysAgo, 20), month % 3 ? sugar : { ...sugar, Creatinine: 1.1, Urea: 31 })
  }
  const creatinine = { result: '1.4', notes: 'Repeat in a month.', uploadedFileName: 'kidney function.pdf' }
  const results = {
    'Blood Sugar Fasting': 104,
    Creatinine: creatinine,
    Urea: 34,
    'Stool for Ova and Cysts': 'No ova or cysts seen in three samples',
  }
  chart.tested(chart.at(5, 20), results, 'The sample stood for an hour before it was spun.')
}
