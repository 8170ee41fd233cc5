/*
 * Lists the medicines with their products and the words that go into a prescription: frequencies,
 * units, routes and instructions. The formulary is the single source for both the products, one
 * for each strength and form, and the concepts, one for each medicine whatever its products. The
 * concept table at the end reuses the other lists as answers and members, so most additions above
 * reach it by themselves.
 */
import { answer, coded, type Definition, type Definitions, set, yesNo } from './define'

/** Each medicine with its strengths and forms. */
const formulary = {
  Paracetamol: ['500 mg Tablet', '125 mg/5 ml Syrup'],
  Ibuprofen: ['400 mg Tablet'],
  Amoxicillin: ['500 mg Capsule', '125 mg/5 ml Syrup'],
  Azithromycin: ['500 mg Tablet'],
  Ciprofloxacin: ['500 mg Tablet'],
  Doxycycline: ['100 mg Capsule'],
  Metronidazole: ['400 mg Tablet'],
  Ceftriaxone: ['1 g Injection'],
  Albendazole: ['400 mg Tablet'],
  'Oral Rehydration Salts': ['21 g Sachet'],
  'Zinc Sulphate': ['20 mg Tablet'],
  'Iron and Folic Acid': ['100 mg Tablet'],
  Calcium: ['500 mg Tablet'],
  Amlodipine: ['5 mg Tablet'],
  Atenolol: ['50 mg Tablet'],
  Enalapril: ['5 mg Tablet'],
  Metformin: ['500 mg Tablet'],
  Glibenclamide: ['5 mg Tablet'],
  Insulin: ['40 IU/ml Injection'],
  Salbutamol: ['100 mcg Inhaler', '4 mg Tablet'],
  Omeprazole: ['20 mg Capsule'],
  Cetirizine: ['10 mg Tablet'],
  'Permethrin Cream': ['5 % Cream'],
  'Anti Snake Venom': ['10 ml Injection'],
} as const

/**
 * Keyed by the medicine, not by a product, so the strength is not part of the key.
 */
export const medicineSynonyms: Readonly<Record<string, readonly string[]>> = {
  Paracetamol: ['Acetaminophen'],
  Glibenclamide: ['Glyburide'],
  Salbutamol: ['Albuterol'],
  'Oral Rehydration Salts': ['ORS'],
}

interface Medicine {
  readonly concept: string
  readonly name: string
  readonly form: string
}

/**
 * The form is the last word of the product: '125 mg/5 ml Syrup' gives the name 'Paracetamol 125
 * mg/5 ml Syrup' and the form 'Syrup'. A form of two words would lose its first.
 */
export const medicines: readonly Medicine[] = Object.entries(formulary).flatMap(([concept, products]) =>
  products.map(product => ({
    concept,
    name: `${concept} ${product}`,
    form: product.slice(product.lastIndexOf(' ') + 1),
  })),
)

const named = (names: readonly string[], conceptClass = 'Misc'): Record<string, Definition> =>
  Object.fromEntries(names.map(name => [name, answer(conceptClass)]))

/**
 * Doses per day, which may be a fraction: 'On alternate days' comes to 5 doses in 10 days, 'Once a
 * week' to 2 in 14. 'SOS' and 'Immediately' count as one a day.
 */
export const frequencies = [
  { name: 'Once a day', frequencyPerDay: 1 },
  { name: 'Twice a day', frequencyPerDay: 2 },
  { name: 'Thrice a day', frequencyPerDay: 3 },
  { name: 'Four times a day', frequencyPerDay: 4 },
  { name: 'Every hour', frequencyPerDay: 24 },
  { name: 'Once a week', frequencyPerDay: 1 / 7 },
  { name: 'On alternate days', frequencyPerDay: 0.5 },
  { name: 'SOS', frequencyPerDay: 1 },
  { name: 'Immediately', frequencyPerDay: 1 },
] as const

/** The days in each unit of time, by all names that it has; people are offered the English ones. */
export const daysIn: Readonly<Record<string, number>> = {
  ...{ 'Day(s)': 1, 'Week(s)': 7, 'Month(s)': 30 },
  ...{ 'Jour(s)': 1, 'Semaine(s)': 7, Mois: 30 },
}
/**
 * Each duration must also be a key of daysIn to be turned into days: 2 'Week(s)' are 14.
 */
export const units = {
  dose: ['Tablet(s)', 'Capsule(s)', 'Teaspoon', 'ml', 'mg', 'IU', 'Puff(s)', 'Drop'],
  duration: ['Day(s)', 'Week(s)', 'Month(s)'],
  dispensing: ['Tablet(s)', 'Capsule(s)', 'Bottle', 'Tube', 'Vial', 'Sachet', 'Inhaler'],
} as const
export const routes = ['Oral', 'Intramuscular', 'Intravenous', 'Subcutaneous', 'Inhalation', 'Topical'] as const
/**
 * 'Immediately' is also the name of a frequency, and both questions share one concept for it.
 */
export const instructions = [
  'Before meals',
  'Empty stomach',
  'After meals',
  'In the morning',
  'In the evening',
  'At bedtime',
  'Immediately',
  'As directed',
] as const

/**
 * 'All Medicines' follows the formulary, but the antibiotics and long-term medicines are picked by
 * hand and need a new medicine added.
 */
export const medicineConcepts = {
  ...named(Object.keys(formulary), 'Drug'),
  'All Medicines': set(Object.keys(formulary)),
  Antibiotics: set(['Amoxicillin', 'Azithromycin', 'Ciprofloxacin', 'Doxycycline', 'Metronidazole', 'Ceftriaxone']),
  'Long-term Medicines': set(['Amlodipine', 'Atenolol', 'Enalapril', 'Metformin', 'Glibenclamide', 'Insulin']),
  'Other Medicine': answer('Drug'),
  'Dosage Frequency': coded(frequencies.map(({ name }) => name)),
  'Dosage Instructions': coded(instructions),
  'Units of Time': set(Object.keys(daysIn)),
  'Stopped Order Reason': coded([
    'Side effects',
    'Allergic reaction',
    'Not available',
    'Patient refused',
    'Course completed',
  ]),
  Dispensed: yesNo({ description: 'Handed out by the pharmacy' }),
} as const satisfies Definitions
