import { dosesOfDay } from '../../../common/domain/orders/dose'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentConfig } from '../../../common/domain/orders/drugs/treatmentConfig'

interface Rule {
  readonly value: (line: Line) => unknown
  readonly isShown?: (line: Line, config: TreatmentConfig) => boolean
  readonly isRequired?: (line: Line, config: TreatmentConfig) => boolean
  /** Whether a 0 is as good as an empty field. */
  readonly isZeroEmpty?: (line: Line) => boolean
  /** The least that a number may be. */
  readonly min?: number
  /** The most. */
  readonly max?: number
  readonly isWhole?: boolean
}

const showsFractions = (config: TreatmentConfig): boolean =>
  Boolean(config.inputOptionsConfig.showDoseFractions) && config.getDoseFractions().length > 0

const always = () => true
const isUniform = (line: Line) => line.isUniformDosingType()
const isVariable = (line: Line) => line.isVariableDosingType()
const isDurationRequired = (_: Line, config: TreatmentConfig) => config.inputOptionsConfig.duration?.required !== false
const unlessHidden =
  (...fields: string[]) =>
  (_: Line, config: TreatmentConfig) =>
    !fields.some(config.isHiddenField)

/** A cream, say, needs none. */
export const needsDose = ({ route = '', config }: Line): boolean =>
  !config?.inputOptionsConfig.routesToMakeDoseSectionNonMandatory?.includes(route)

/** A dose that another program wrote gives way only to one that is entered. */
const isDoseMandatory = (line: Line) => Boolean(line.writtenDose || (line.doseUnits && needsDose(line)))

const doseAt = (time: 'morningDose' | 'afternoonDose' | 'eveningDose'): Rule => ({
  value: line => line.variableDosingType[time],
  isShown: isVariable,
  isRequired: always,
  isZeroEmpty: line => needsDose(line) && line.isVariableDoseEmpty(line.variableDosingType),
  min: 0,
})

/** The fields that can be wrong, in the order of the form. */
const rules = {
  drugName: { value: line => line.getDisplayName()?.trim(), isRequired: always },
  dose: {
    value: line => line.uniformDosingType.dose,
    isShown: isUniform,
    isRequired: line => isDoseMandatory(line) && !line.uniformDosingType.doseFraction,
    isZeroEmpty: always,
    min: 0,
  },
  doseFraction: {
    value: line => line.uniformDosingType.doseFraction,
    isShown: (line, config) => isUniform(line) && showsFractions(config),
    isRequired: line => isDoseMandatory(line) && !line.uniformDosingType.dose,
  },
  morningDose: doseAt('morningDose'),
  afternoonDose: doseAt('afternoonDose'),
  eveningDose: doseAt('eveningDose'),
  doseUnits: {
    value: line => line.doseUnits,
    isRequired: line => isVariable(line) || Boolean(line.uniformDosingType.dose || line.uniformDosingType.doseFraction),
  },
  frequency: { value: line => line.uniformDosingType.frequency, isShown: isUniform, isRequired: always },
  startDate: { value: line => line.effectiveStartDate, isRequired: always },
  duration: {
    value: line => line.duration,
    isShown: unlessHidden('duration'),
    isRequired: isDurationRequired,
    min: 1,
    // No calendar knows the end of a drug that is taken for a telephone number of days.
    max: 9999,
    isWhole: true,
  },
  durationUnit: {
    value: line => line.durationUnit,
    isShown: unlessHidden('duration', 'durationUnits'),
    isRequired: always,
  },
  quantity: {
    // Nothing could be worked out yet.
    value: line => (line.quantityEnteredManually ? line.quantity : line.quantity || null),
    isShown: (line, config) => !line.simpleDrugForm && !config.isHiddenField('quantity'),
    isRequired: isDurationRequired,
    min: 0.1,
  },
  quantityUnit: {
    value: line => line.quantityUnit,
    isShown: (line, config) => !line.simpleDrugForm && unlessHidden('quantity', 'quantityUnits')(line, config),
    isRequired: isDurationRequired,
  },
} satisfies Record<string, Rule>

export type EntryField = keyof typeof rules
export type NumberEntry = 'dose' | 'morningDose' | 'afternoonDose' | 'eveningDose' | 'duration' | 'quantity'
export const ENTRY_RULES: Readonly<Record<EntryField, Rule>> = rules
export const ENTRY_FIELDS = Object.keys(rules) as EntryField[]

/** The key of the sentence that says what is wrong with a value. */
export function faultOf(
  value: unknown,
  isRequired: boolean,
  { min, max = Number.POSITIVE_INFINITY, isWhole }: Rule,
): string | undefined {
  if (value === undefined || value === null || value === '') return isRequired ? 'MEDICATION_REQUIRED_KEY' : undefined
  if (min === undefined) return undefined
  if (typeof value !== 'number') return isWhole ? 'MEDICATION_NOT_A_WHOLE_NUMBER_KEY' : 'MEDICATION_NOT_A_NUMBER_KEY'
  if (value < min) return 'MEDICATION_AT_LEAST_KEY'
  if (value > max) return 'MEDICATION_AT_MOST_KEY'
  return isWhole && !Number.isInteger(value) ? 'MEDICATION_WHOLE_NUMBER_KEY' : undefined
}

/** Whether somebody has begun to fill the line in. */
export const isBegun = (line: Line): boolean =>
  [
    line.drug,
    line.drugNameDisplay,
    line.isNonCodedDrug,
    line.uniformDosingType.dose,
    line.uniformDosingType.frequency,
    ...dosesOfDay(line.variableDosingType),
    line.duration,
    line.quantity,
  ].some(Boolean)
