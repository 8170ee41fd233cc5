/*
 * Offers ready-made groups of prescriptions, built once when the module is loaded. Each member
 * pairs a concept with a template of the order, which is kept as JSON text, so whoever uses it has
 * to parse it.
 */
import { conceptUuid } from '../dictionary'
import { uuidOf } from '../seed'
import { drugs } from './pharmacy'

interface Course {
  readonly dose: number
  readonly doseUnits: string
  readonly frequency: string
  readonly dosingRule?: string
}

/** Named by a drug, or only by a concept where any of its products will do. */
function member(name: string, course: Course, duration: number, more: object = {}) {
  // The name must match exactly. If no drug bears it, the template's `drug` stays empty and the
  // name itself is taken as that of the concept.
  const drug = drugs.find(known => known.name === name)
  const template = {
    drug: drug ? { uuid: drug.uuid, name, form: drug.form } : {},
    dosingInstructions: { route: 'Oral', ...course },
    duration,
    durationUnits: 'Day(s)',
    administrationInstructions: 'After meals',
    ...more,
  }
  const display = drug?.concept.name ?? name
  return { concept: { uuid: conceptUuid(display), display }, orderTemplate: JSON.stringify(template) }
}

const tablet = (frequency: string) => ({ dose: 1, doseUnits: 'Tablet(s)', frequency })
/**
 * The dose stays per kilogram, as `dosingRule` tells: 40 means 400 mg for a child of 10 kg, and
 * nothing here multiplies it.
 */
const perKilogram = (dose: number, frequency: string) => ({ dose, doseUnits: 'mg', frequency, dosingRule: 'mg/kg' })

/**
 * What a member adds is spread last in its template: `durationUnits` turns a duration of 3 from
 * days into months. A set's identifier comes from its name, so renaming a set changes it.
 */
export const orderSets = [
  {
    name: 'Pneumonia in a child',
    description: 'Amoxicillin 40 mg and paracetamol 15 mg for each kilogram.',
    orderSetMembers: [
      member('Amoxicillin 125 mg/5 ml Syrup', perKilogram(40, 'Twice a day'), 5),
      member('Paracetamol 125 mg/5 ml Syrup', perKilogram(15, 'Thrice a day'), 3, {
        additionalInstructions: 'While there is fever.',
      }),
    ],
  },
  {
    name: 'Pregnancy supplements',
    description: 'Iron and calcium for three months, and one dose against worms.',
    orderSetMembers: [
      member('Iron and Folic Acid 100 mg Tablet', tablet('Once a day'), 3, { durationUnits: 'Month(s)' }),
      member('Calcium 500 mg Tablet', tablet('Twice a day'), 3, { durationUnits: 'Month(s)' }),
      member('Albendazole', tablet('Immediately'), 1),
    ],
  },
  {
    name: 'Diabetes with high blood pressure',
    description: 'The first month of treatment.',
    orderSetMembers: [
      member('Metformin 500 mg Tablet', tablet('Twice a day'), 30),
      member('Enalapril 5 mg Tablet', tablet('Once a day'), 30),
    ],
  },
].map(set => ({ uuid: uuidOf('order set', set.name), ...set }))
