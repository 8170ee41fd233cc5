import { type Chart, diagnosis, drug, obs } from './chart'

/** By age in months. She fell behind after her first birthday. */
const GROWTH = [
  [1, 4.1, 53],
  [3, 5.7, 59],
  [6, 7.2, 65],
  [9, 8.1, 70],
  [12, 8.6, 73],
  [16, 8.5, 76],
  [20, 9.3, 80],
  [24, 10.4, 84],
] as const

export function writeChild(chart: Chart): void {
  for (const [month, weight, height] of GROWTH) {
    const isIll = month === 16
    // A clerk weighed her the last time.
    const sheet = month === 24 ? 'Registration Visit' : 'Nutrition'
    chart.consultation(Math.round((24 - month) * 30.4) + 3, {
      observations: [obs(sheet, [obs('Height', height), obs('Weight', weight)])],
      zanvikDiagnoses: isIll ? [diagnosis('Acute Diarrhoea', 'PRIMARY', 'CONFIRMED')] : [],
      drugOrders: isIll
        ? [drug('Zinc Sulphate 20 mg Tablet', 14, { dose: 0.5, note: 'Dissolve in breast milk.' })]
        : [],
    })
  }
}
