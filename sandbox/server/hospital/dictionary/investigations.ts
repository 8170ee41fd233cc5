/*
 * Defines the tests and other investigations that can be ordered and the sets that arrange them.
 * Tests, panels and imaging names are each listed once, and the exported table takes its concepts
 * and the overall list of tests and panels from those lists. The arrangement by sample, department
 * and body region is written out by hand, so a new name must be added there as well.
 */
import { coded, type Definition, type Definitions, numeric, set, text } from './define'

/**
 * Given to the imaging concepts too, so they share the class of the laboratory tests.
 */
const test = { conceptClass: 'LabTest' }
const found = ['Negative', 'Positive']

/**
 * The first pair of numbers is the normal range and the second the absolute one: Creatinine is
 * normal from 0.6 to 1.2 and limited to 0.1 to 30. The key is the concept's name and must match
 * its spelling in panels, samples and departments; a misspelt one would silently become a plain
 * answer when the index builds it.
 */
const labTests = {
  Haemoglobin: numeric('g/dl', [12, 16], [1, 25], test),
  'White Cell Count': numeric('/mm³', [4000, 11000], [0, 500000], test),
  'Platelet Count': numeric('/mm³', [150000, 450000], [0, 2000000], test),
  'Blood Sugar Fasting': numeric('mg/dl', [70, 110], [10, 900], test),
  'Blood Sugar after Meal': numeric('mg/dl', [70, 140], [10, 900], test),
  Creatinine: numeric('mg/dl', [0.6, 1.2], [0.1, 30], test),
  Urea: numeric('mg/dl', [15, 40], [1, 400], test),
  Bilirubin: numeric('mg/dl', [0.2, 1.2], [0, 60], test),
  'Malaria Rapid Test': coded(found, test),
  'Widal Test': coded(found, test),
  'Urine Albumin': coded(['Absent', 'Trace', 'Present'], test),
  'Urine Sugar': coded(['Absent', 'Trace', 'Present'], test),
  'Pregnancy Test': coded(found, test),
  'Stool for Ova and Cysts': text(test),
  'Sputum for AFB': coded(found, test),
} as const satisfies Definitions

/**
 * Under Blood, White Cell Count is reached only through its panel, while Haemoglobin is also
 * listed there by itself.
 */
const panels = {
  'Complete Blood Count': ['Haemoglobin', 'White Cell Count', 'Platelet Count'],
  'Kidney Function': ['Creatinine', 'Urea'],
  'Urine Routine': ['Urine Albumin', 'Urine Sugar'],
} as const

/**
 * These names serve as members of sets and as keys of the text concepts that hold their findings.
 */
const radiology = ['X-Ray Chest', 'X-Ray Forearm', 'X-Ray Knee', 'X-Ray Spine']
const ultrasound = ['Ultrasound Abdomen', 'Ultrasound Pregnancy']
/**
 * Without a class, undefined is passed on and set falls back to 'ConvSet'.
 */
const sets = (
  entries: Readonly<Record<string, readonly string[]>>,
  conceptClass?: string,
): Record<string, Definition> =>
  Object.fromEntries(Object.entries(entries).map(([name, members]) => [name, set(members, conceptClass)]))

/** Tests that can be ordered, by sample, department and panel, and the other investigations. */
export const investigations = {
  ...labTests,
  ...sets(panels, 'LabSet'),
  'Lab Samples': set(['Blood', 'Urine', 'Stool', 'Sputum']),
  ...sets(
    {
      Blood: [
        'Complete Blood Count',
        'Kidney Function',
        'Blood Sugar Fasting',
        'Blood Sugar after Meal',
        'Bilirubin',
        'Malaria Rapid Test',
        'Widal Test',
        'Haemoglobin',
      ],
      Urine: ['Urine Routine', 'Pregnancy Test'],
      Stool: ['Stool for Ova and Cysts'],
      Sputum: ['Sputum for AFB'],
    },
    'Sample',
  ),
  'Lab Departments': set(['Haematology', 'Biochemistry', 'Microbiology']),
  ...sets(
    {
      Haematology: ['Haemoglobin', 'White Cell Count', 'Platelet Count', 'Malaria Rapid Test'],
      Biochemistry: [
        'Blood Sugar Fasting',
        'Blood Sugar after Meal',
        'Creatinine',
        'Urea',
        'Bilirubin',
        'Urine Albumin',
        'Urine Sugar',
        'Pregnancy Test',
      ],
      Microbiology: ['Widal Test', 'Stool for Ova and Cysts', 'Sputum for AFB'],
    },
    'Department',
  ),
  All_Tests_and_Panels: set([...Object.keys(panels), ...Object.keys(labTests), ...radiology, ...ultrasound]),

  'Other Investigations': set(['Radiology', 'Ultrasound']),
  Radiology: set(radiology, 'ConvSet'),
  Ultrasound: set(ultrasound, 'ConvSet'),
  'Other Investigations Categories': set(['Chest and Abdomen', 'Limbs and Spine']),
  'Chest and Abdomen': set(['X-Ray Chest', 'Ultrasound Abdomen', 'Ultrasound Pregnancy']),
  'Limbs and Spine': set(['X-Ray Forearm', 'X-Ray Knee', 'X-Ray Spine']),
  ...Object.fromEntries([...radiology, ...ultrasound].map(name => [name, text(test)])),

  'All Orderables': set(['Lab Orderables', 'Radiology Orderables']),
  'Lab Orderables': set(['Blood', 'Urine', 'Stool', 'Sputum'], 'ConvSet', { short: 'Laboratory' }),
  'Radiology Orderables': set(['Chest and Abdomen', 'Limbs and Spine'], 'ConvSet', { short: 'Radiology' }),
  Impression: text(),
  'Radiology Result': set(['Impression']),
} as const satisfies Definitions
