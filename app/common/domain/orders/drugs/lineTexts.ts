import { asWritten } from '../../../util/text/decimalSign'
import { calculateUniformDose, dosesOfDay, morphToMixedFraction, numberIn } from '../dose'
import type { Line, LineDrug } from './line'

/** Says nothing that the dose doesn't, so descriptions leave it out. */
const AS_DIRECTED = 'As directed'

export const textOf = (value: unknown): string => (value ? String(value).trim() : '')
const before = (value: unknown, separator: string) => textOf(value) && textOf(value) + separator
const cut = (text: string) => text.slice(0, -2)

export const constructDrugNameDisplay = (drug?: LineDrug | null): string | undefined =>
  drug && Object.keys(drug).length ? `${drug.name} (${drug.form ?? ''})` : undefined

export interface Prescribed {
  readonly drug?: LineDrug | null
  readonly drugNonCoded?: string | null
  readonly concept?: { readonly name?: string } | null
}

/** The name of a saved order, whatever was typed to find its drug. */
export const savedNameOf = ({ drugNonCoded, drug, concept }: Prescribed): string | undefined =>
  drugNonCoded || constructDrugNameDisplay(drug) || concept?.name

export function writtenDoseOf({ writtenDose }: Line): string {
  const dose = writtenDose && numberIn(writtenDose)
  return `${dose === undefined ? textOf(writtenDose?.dose) : asWritten(dose)} ${textOf(writtenDose?.doseUnits)}`.trim()
}

export const hasDose = (line: Line): boolean =>
  line.isUniformDosingType() ? Boolean(doseAndUnits(line)) : dosesOfDay(line.variableDosingType).some(Boolean)

export function doseAndUnits(line: Line): string {
  const mixed = (dose: number) => morphToMixedFraction(dose, line.config?.getDoseFractions() ?? [])
  const units = textOf(line.doseUnits)
  if (!line.isUniformDosingType()) return `${dosesOfDay(line.variableDosingType).map(mixed).join('-')} ${units}`.trim()
  const dose = calculateUniformDose(line.uniformDosingType)
  return dose ? `${mixed(dose)} ${units}` : writtenDoseOf(line)
}

export function doseInformation(line: Line): string {
  if (line.isUniformDosingType()) return before(doseAndUnits(line), ', ') + before(line.getFrequency(), ', ')
  return hasDose(line) ? before(doseAndUnits(line), ', ') : ''
}

const needOf = (line: Line) => line.asNeeded && (line.config?.translate(null, 'MEDICATION_AS_NEEDED') ?? 'sos')

/** "Thrice a day" alone would have somebody take every dose of a drug that is only for when it is needed. */
export const frequencyAndNeed = (line: Line): string => [line.getFrequency(), needOf(line)].filter(Boolean).join(', ')

interface Parts {
  readonly route: boolean
  readonly duration: boolean
}

function otherDescription(line: Line, { route, duration }: Parts): string {
  const how = before(line.instructions !== AS_DIRECTED && line.instructions, ', ') + before(needOf(line), ', ')
  const lead = route ? how + before(line.route, ' - ') : before(cut(how), ' - ')
  const time = duration && line.duration ? `${line.duration} ${textOf(line.durationUnit)}`.trim() : ''
  return time ? lead + time : cut(lead)
}

export function description(line: Line, parts: Parts): string {
  const [dosing, other] = [doseInformation(line), otherDescription(line, parts)]
  return other || parts.duration ? dosing + other : cut(dosing)
}

export const quantityWithUnit = ({ simpleDrugForm, quantity, quantityUnit }: Line): string =>
  simpleDrugForm || quantity === 0 ? '' : before(quantity && asWritten(quantity), ' ') + textOf(quantityUnit)

export function descriptionWithQuantity(line: Line): string {
  const [text, quantity] = [line.getDescription(), quantityWithUnit(line)]
  return text && quantity ? `${text}(${quantity})` : text || quantity
}

export function spanDetails({ span }: Line): string {
  const amounts = Object.entries(span).flatMap(([unit, amount]) => (amount ? [`${amount} ${unit}`] : []))
  return amounts.length ? `- ${amounts.join(' + ')}` : ''
}
