import type { Translation } from '../../../page/translation'
import { DrugOrderViewModel } from './drugOrderViewModel'
import { type InputOptions, TreatmentConfig } from './treatmentConfig'

const texts: Translation = { translate: key => (key === 'MEDICATION_AS_NEEDED' ? 'as needed' : key) }

export const aConfig = (inputOptionsConfig: InputOptions = {}) =>
  new TreatmentConfig(
    {
      doseUnits: [{ name: 'Tablet(s)' }, { name: 'ml' }],
      routes: [{ name: 'Oral' }],
      frequencies: [
        { name: 'Twice a day', frequencyPerDay: 2 },
        { name: 'Thrice a day', frequencyPerDay: 3 },
        { name: 'Once a week', frequencyPerDay: 1 / 7 },
        { name: 'Once a month', frequencyPerDay: 1 / 30 },
      ],
      doseFractions: [
        { label: '½', value: 0.5 },
        { label: '⅔', value: 0.67 },
        { label: '1/4', value: 0.25 },
      ],
      orderAttributes: [
        { name: 'Checked', uuid: 'checked' },
        { name: 'Dispensed', uuid: 'dispensed' },
      ],
      inputOptionsConfig,
    },
    texts,
  )

export const PARACETAMOL = { uuid: 'paracetamol', name: 'Paracetamol', form: 'Tablet' }
export const TWICE_A_DAY = { dose: 1, doseUnits: 'Tablet(s)', frequency: 'Twice a day' }

/** A moment of March 2026 on the local clock. */
export const march = (day: number, time = '00:00:00') => new Date(`2026-03-${String(day).padStart(2, '0')}T${time}`)

/** As the form adds it: one tablet twice a day for five days, unless the fields say otherwise. */
export function aLine(fields: Partial<DrugOrderViewModel> = {}, config = aConfig(), encounterDate?: Date) {
  const usual = { drug: PARACETAMOL, uniformDosingType: TWICE_A_DAY, duration: 5, durationUnit: 'Day(s)' }
  const line = new DrugOrderViewModel(config, { ...usual, ...fields }, encounterDate && (() => encounterDate))
  line.calculateQuantityAndUnit()
  line.calculateEffectiveStopDate()
  return line
}

/** The same, read back from the server. */
export const aSavedLine = (record: object = {}, config = aConfig()) =>
  DrugOrderViewModel.createFromContract(
    {
      uuid: 'saved',
      encounterUuid: 'earlier',
      drug: PARACETAMOL,
      dosingInstructions: { ...TWICE_A_DAY, quantity: 12, quantityUnits: 'Strip(s)' },
      duration: 5,
      durationUnits: 'Day(s)',
      effectiveStartDate: march(1, '10:00:00'),
      effectiveStopDate: march(6, '09:59:59'),
      ...record,
    },
    config,
  )
