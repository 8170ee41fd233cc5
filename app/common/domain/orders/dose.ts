import { asWritten } from '../../util/text/decimalSign'

export interface DoseFraction {
  readonly label?: string
  readonly value: number
}

export interface UniformDosing {
  readonly dose?: number | null
  readonly doseFraction?: DoseFraction | null
  readonly doseUnits?: string
  readonly frequency?: string
}

export interface VariableDosing {
  readonly morningDose?: number | null
  readonly afternoonDose?: number | null
  readonly eveningDose?: number | null
  readonly doseUnits?: string
}

/** A dose as other programs write it: as a text among the instructions. */
export interface WrittenDose {
  readonly dose: string | number
  readonly doseUnits?: string
}

/** 2 for "2 drops". None for "1/2" or "1-0-1", of which the first number is not the dose. */
export const numberIn = ({ dose }: WrittenDose): number | undefined =>
  /^\s*\d*\.?\d+[\p{L}\s().]*$/u.test(String(dose)) ? Number.parseFloat(String(dose)) : undefined

/** Without what binary fractions add: 0.1 × 3 is 0.3. */
export const exactly = (value: number): number => Math.round(value * 1e6) / 1e6

/** The dose with its fraction; none when there is neither. */
export const calculateUniformDose = ({ dose, doseFraction }: UniformDosing): number | undefined =>
  (doseFraction ? exactly(Number(dose ?? 0) + doseFraction.value) : Number(dose ?? 0)) || undefined

/** Morning, afternoon and evening. */
export const dosesOfDay = ({ morningDose, afternoonDose, eveningDose }: VariableDosing): number[] =>
  [morningDose, afternoonDose, eveningDose].map(dose => Number(dose ?? 0))

/** The whole part and the configured fraction of a dose; nothing when no fraction fits. */
export function destructureReal(dose: number, fractions: readonly DoseFraction[]) {
  const whole = Math.floor(dose)
  const part = exactly(dose - whole)
  const doseFraction = part ? fractions.find(({ value }) => value === part) : undefined
  return doseFraction && { dose: whole || null, doseFraction }
}

/** 2.5 as "2½", or as "2 1/2": joined it would read as 21 halves. */
export function morphToMixedFraction(dose: number, fractions: readonly DoseFraction[]): string {
  const parts = destructureReal(dose, fractions)
  if (!parts) return asWritten(dose)
  const { label = '' } = parts.doseFraction
  return parts.dose ? parts.dose + (/^\d/.test(label) ? ' ' : '') + label : label
}
