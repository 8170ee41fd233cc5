import { coded, type Definitions, date, numeric, set, text, yesNo } from './define'

/** A disease template: one form for the day on which treatment begins, one for each check. And kinds of papers. */
export const tuberculosis = {
  'Tuberculosis Templates': set(['Tuberculosis Intake', 'Tuberculosis Progress'], 'ConvSet', { short: 'Tuberculosis' }),
  'Tuberculosis Intake': set(['Treatment Began On', 'Site of Disease', 'Treated Before'], 'Case Intake', {
    short: 'Intake',
  }),
  'Treatment Began On': date(),
  'Site of Disease': coded(['In the Lungs', 'Outside the Lungs']),
  'Treated Before': yesNo(),
  'Tuberculosis Progress': set(['Doses Missed', 'Still Coughing', 'Side Effects'], 'ConvSet', { short: 'Progress' }),
  'Doses Missed': numeric('', [null, 2], [0, 31], { wholeNumbers: true }),
  'Still Coughing': yesNo(),
  'Side Effects': text(),
  'Referral Letter': set(['Consultation Picture']),
} satisfies Definitions
