/*
 * Defines the concepts that a consultation needs besides its observations: diagnoses with their
 * order and certainty, notes, dispositions and reasons for death. The diagnoses come from one
 * grouped table, which is unfolded into a set for each group, a concept for each diagnosis and the
 * answers of the coded question. Dispositions are answers that carry a code, and it is the code
 * that a saved disposition names: 'HOME' stands for 'Home Care'. The dictionary's index merges
 * this table with the others and builds the records.
 */
import { answer, coded, type Definitions, numeric, set, text } from './define'

/**
 * A name added to a group becomes a member of that group's set, a concept of class Diagnosis and
 * an answer to 'Coded Diagnosis', with nothing else to change; a new group also joins 'Diagnosis
 * Concept Set'. Groups and diagnoses become keys beside all other concepts, so a name must not be
 * used for anything else: the later entry would replace the earlier one.
 */
const diagnosesByGroup = {
  'Infections and Parasites': [
    'Malaria',
    'Typhoid Fever',
    'Tuberculosis of Lung',
    'Acute Diarrhoea',
    'Dysentery',
    'Scabies',
    'Hookworm',
    'Dengue Fever',
    'Viral Fever',
  ],
  'Breathing and Circulation': [
    'Pneumonia',
    'Acute Bronchitis',
    'Chronic Bronchitis',
    'Asthma',
    'Hypertension',
    'Heart Failure',
    'Rheumatic Heart Disease',
  ],
  'Digestion and Metabolism': [
    'Gastritis',
    'Peptic Ulcer',
    'Diabetes Mellitus',
    'Hypothyroidism',
    'Anaemia',
    'Severe Malnutrition',
    'Jaundice',
  ],
  'Bones, Skin and Injuries': [
    'Fracture of Forearm',
    'Osteoarthritis',
    'Low Back Pain',
    'Snake Bite',
    'Burn',
    'Cut Wound',
    'Eczema',
    'Fungal Infection of Skin',
  ],
  'Women and Children': [
    'Normal Pregnancy',
    'High Risk Pregnancy',
    'Pelvic Inflammatory Disease',
    'Ear Infection',
    'Tonsillitis',
    'Measles',
  ],
} as const

/**
 * Runs through the groups in the order of the table, from 'Malaria' to 'Measles'. A diagnosis put
 * into two groups would stand here twice, and so twice among the answers of 'Coded Diagnosis'.
 */
export const diagnosisNames: readonly string[] = Object.values(diagnosesByGroup).flat()

/** Other names under which a diagnosis is found. */
export const diagnosisSynonyms: Readonly<Record<string, readonly string[]>> = {
  'Typhoid Fever': ['Enteric Fever'],
  'Tuberculosis of Lung': ['TB', 'Pulmonary Tuberculosis'],
  'Acute Diarrhoea': ['Gastroenteritis', 'Loose Motions'],
  Hypertension: ['High Blood Pressure'],
  'Low Back Pain': ['Lumbago'],
  'Ear Infection': ['Otitis Media'],
}

/** What a consultation writes beside its observations: diagnoses, notes, where the patient goes next. */
export const consultation = {
  'Diagnosis Concept Set': set([...Object.keys(diagnosesByGroup), 'Zanvik Diagnosis Status'], 'ConvSet', {
    code: 'Diagnosis Concept Set',
  }),
  ...Object.fromEntries(Object.entries(diagnosesByGroup).map(([group, names]) => [group, set(names)])),
  ...Object.fromEntries(diagnosisNames.map(name => [name, answer('Diagnosis')])),
  'Visit Diagnoses': set(['Coded Diagnosis', 'Non-coded Diagnosis', 'Diagnosis order', 'Diagnosis Certainty']),
  'Coded Diagnosis': coded(diagnosisNames, { conceptClass: 'Question' }),
  'Non-coded Diagnosis': text({ conceptClass: 'Question' }),
  'Diagnosis order': coded(['Primary', 'Secondary'], { conceptClass: 'Question' }),
  'Diagnosis Certainty': coded(['Confirmed', 'Presumed'], { conceptClass: 'Question' }),
  'Zanvik Diagnosis Status': coded(['Ruled Out Diagnosis']),

  'Consultation Note': text({ conceptClass: 'Misc' }),
  'Lab Order Notes': text(),
  Disposition: coded(
    [
      'Admit Patient',
      'Discharge Patient',
      'Transfer Patient',
      'Undo Discharge',
      'Refer to Other Hospital',
      'Home Care',
    ],
    { conceptClass: 'Question' },
  ),
  'Admit Patient': answer('Misc', { code: 'ADMIT', codeName: 'Admit to a ward' }),
  'Discharge Patient': answer('Misc', { code: 'DISCHARGE', codeName: 'Discharge' }),
  'Transfer Patient': answer('Misc', { code: 'TRANSFER' }),
  'Undo Discharge': answer('Misc', { code: 'UNDO_DISCHARGE' }),
  'Refer to Other Hospital': answer('Misc', { code: 'REFER' }),
  'Home Care': answer('Misc', { code: 'HOME' }),
  'Disposition Note': text(),
  'Discharge Summary': set(['Discharge Notes', 'Days in Hospital']),
  'Discharge Notes': text(),
  'Days in Hospital': numeric('days', [null, null], [0, 400], { wholeNumbers: true }),

  'Reason For Death': set(['Old Age', 'Accident', 'Infection', 'Heart Disease', 'Complication of Birth', 'Not Known']),
} as const satisfies Definitions
