import { Chart, diagnosis, drug, obs, vitals } from '../../../sandbox/server/hospital/cases/chart'
import type { Hospital } from '../../../sandbox/server/hospital/hospital'
import { Dice } from '../../../sandbox/server/hospital/seed'
import { sized } from '../../measuring/size'

const MONTHS = 12
/** No villager has one of these names, so that a search finds the family on its first page. */
const FAMILIES = sized(['Luitel', 'Paudel', 'Acharya', 'Subedi', 'Koirala'], ['Luitel'])

export interface Regular {
  readonly uuid: string
  readonly familyName: string
  readonly identifier: string
}

/** Somebody who has come every month for a year: vitals, weight and two drugs each time, blood tests every quarter. */
export function writeRegular(hospital: Hospital, number: number): Regular {
  const { givenName, gender } = hospital.population.at(number)
  const person = { familyName: String(FAMILIES[number % FAMILIES.length]), identifier: `ZAN${101_000 + number}` }
  const chart = new Chart(hospital, { ...person, givenName, gender, ageInDays: 15_000 + 90 * number })
  const dice = new Dice('regular', number)
  for (let month = MONTHS; month > 0; month--) {
    // The last month's drugs are still being taken.
    const daysAgo = month * 28 - 7
    chart.consultation(daysAgo, {
      observations: [
        vitals(dice.number(58, 110), 37, dice.number(110, 170), dice.number(65, 105)),
        obs('Nutrition', [obs('Weight', dice.number(50, 60)), obs('Height', 155)]),
      ],
      zanvikDiagnoses: month === MONTHS ? [diagnosis('Hypertension', 'PRIMARY', 'CONFIRMED')] : [],
      drugOrders: [drug('Amlodipine 5 mg Tablet', 27), drug('Metformin 500 mg Tablet', 27, { timesADay: 2 })],
    })
    if (month % 3 === 1) chart.tested(chart.at(daysAgo, 20), { Haemoglobin: 12, Creatinine: 1.1, Urea: 31 })
  }
  return { ...person, uuid: chart.patientUuid }
}
