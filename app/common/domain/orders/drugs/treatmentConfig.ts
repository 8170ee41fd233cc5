import type { Translation } from '../../../page/translation'
import type { DoseFraction } from '../dose'

export interface Named {
  readonly name: string
}
export interface Frequency extends Named {
  readonly frequencyPerDay?: number
}
export interface DurationUnit extends Named {
  /** Days in one unit. */
  readonly factor?: number
}
export interface AttributeType extends Named {
  readonly shortName?: string
  /** The concept of the observation that holds the attribute. */
  readonly uuid: string
}
export interface StopReason {
  readonly uuid?: string
  readonly display?: string
  /** A record in a concept, a text in a saved order. */
  readonly name?: string | Named
}

export const DURATION_UNITS: readonly DurationUnit[] = [
  { name: 'Day(s)', factor: 1 },
  { name: 'Week(s)', factor: 7 },
  { name: 'Month(s)', factor: 30 },
]

/** What a day is called among the units that a hospital prescribes in: its server may know no other name. */
export const dayIn = (units: readonly DurationUnit[] = DURATION_UNITS): string =>
  [...units, ...DURATION_UNITS].find(({ factor }) => factor === 1)?.name ?? ''

type QuantityUnits = Partial<Pick<MasterLists, 'dispensingUnits' | 'doseUnits'>>

/** What a quantity without a unit is counted in. The server refuses one in a unit that it doesn't know. */
export function quantityUnitIn({ dispensingUnits = [], doseUnits = [] }: QuantityUnits = {}): string {
  const known = [...dispensingUnits, ...doseUnits].map(({ name }) => name)
  return known.includes('Unit(s)') ? 'Unit(s)' : (known[0] ?? 'Unit(s)')
}

interface MasterLists {
  readonly doseUnits: readonly Named[]
  readonly routes: readonly Named[]
  readonly frequencies: readonly Frequency[]
  readonly durationUnits: readonly DurationUnit[]
  readonly dosingInstructions: readonly Named[]
  readonly dispensingUnits: readonly Named[]
}

export interface FrequencyRange {
  readonly minFrequency?: number | string | null
  readonly maxFrequency?: number | string | null
  readonly defaultDurationUnit: string
}

/** Besides the settings below, a list of names under the key of a master list restricts that list. */
export interface InputOptions
  extends Readonly<Partial<Record<keyof MasterLists | 'doseFractions', readonly string[]>>> {
  readonly allowOnlyCodedDrugs?: boolean
  readonly defaultDurationUnit?: string
  readonly defaultInstructions?: string
  readonly defaultStartDate?: boolean
  readonly dosePlaceHolder?: string
  readonly drugConceptSet?: string
  readonly drugFormDefaults?: Readonly<Record<string, { readonly doseUnits?: string; readonly route?: string }>>
  readonly duration?: { readonly required?: boolean }
  readonly frequencyDefaultDurationUnitsMap?: readonly FrequencyRange[]
  readonly hiddenFields?: readonly string[]
  readonly hideOrderSet?: boolean
  readonly isDropDown?: boolean
  readonly labels?: Readonly<Record<string, string>>
  readonly routesToMakeDoseSectionNonMandatory?: readonly string[]
  readonly showDoseFractions?: boolean
  readonly simpleDrugForm?: boolean
}

/** What a section of the history can show of an order. */
export const HISTORY_COLUMNS = [
  'drugName',
  'dosage',
  'route',
  'duration',
  'frequency',
  'startDate',
  'stopDate',
  'stopReason',
  'instructions',
  'quantity',
] as const

export interface SectionConfig {
  readonly title?: string
  readonly translationKey?: string
  readonly columns?: readonly string[]
  readonly columnHeaders?: Readonly<Record<string, string>>
  readonly actions?: readonly string[]
  readonly includeConceptSet?: string
  readonly excludeConceptSet?: string
  readonly active?: boolean
  readonly captureStopReason?: boolean
}

export interface HistoryConfig {
  readonly view?: string
  readonly numberOfVisits?: number
  readonly showOnlyActive?: boolean
  readonly sections?: Readonly<Record<string, SectionConfig>>
}

export interface TreatmentSettings extends Partial<MasterLists> {
  readonly doseFractions?: readonly DoseFraction[]
  readonly drugOrderHistoryConfig?: HistoryConfig
  readonly hideBulkChangeDurationButton?: boolean
  readonly inputOptionsConfig?: InputOptions
  readonly nonCodedDrugconcept?: { readonly uuid: string }
  readonly orderAttributes?: readonly AttributeType[]
  readonly stoppedOrderReasonConcepts?: readonly StopReason[]
}

/** The settings of one medication tab. Its fields hold the master lists, its operations answer what the tab offers. */
export class TreatmentConfig implements TreatmentSettings {
  readonly doseUnits: MasterLists['doseUnits'] = []
  readonly routes: MasterLists['routes'] = []
  readonly frequencies: MasterLists['frequencies'] = []
  readonly durationUnits = DURATION_UNITS
  readonly dosingInstructions: MasterLists['dosingInstructions'] = []
  readonly dispensingUnits: MasterLists['dispensingUnits'] = []
  readonly doseFractions: readonly DoseFraction[] = []
  readonly drugOrderHistoryConfig: HistoryConfig = {}
  readonly hideBulkChangeDurationButton?: boolean
  readonly inputOptionsConfig: InputOptions = {}
  readonly nonCodedDrugconcept?: { readonly uuid: string }
  readonly orderAttributes: readonly AttributeType[] = []
  readonly stoppedOrderReasonConcepts?: readonly StopReason[]

  constructor(
    settings: TreatmentSettings,
    private readonly texts: Translation,
  ) {
    Object.assign(this, Object.fromEntries(Object.entries(settings).filter(([, value]) => value != null)))
  }

  getDoseUnits = () => this.offered('doseUnits')
  getRoutes = () => this.offered('routes')
  getFrequencies = () => this.offered('frequencies')
  getDurationUnits = () => this.offered('durationUnits')
  getDosingInstructions = () => this.offered('dosingInstructions')
  getDispensingUnits = () => this.offered('dispensingUnits')
  getDoseFractions = () =>
    this.doseFractions.filter(({ label = '' }) => this.inputOptionsConfig.doseFractions?.includes(label) ?? true)

  /** Where nobody can choose the unit, a typed number means days, and the server refuses a duration without a unit. */
  getUsualDurationUnit = () =>
    this.inputOptionsConfig.defaultDurationUnit ??
    (this.isHiddenField('durationUnits') ? dayIn(this.durationUnits) : undefined)

  getDosePlaceHolder = () => this.inputOptionsConfig.dosePlaceHolder
  isHiddenField = (field: string) => this.inputOptionsConfig.hiddenFields?.includes(field) ?? false
  showAdditionalInformation = () => !['sos', 'additionalInstructions', 'dosingInstructions'].every(this.isHiddenField)
  showBulkChangeDuration = () => !this.hideBulkChangeDurationButton

  /** An order of a drug that is not coded needs the server's concept for such drugs. */
  allowNonCodedDrugs = () => !this.inputOptionsConfig.allowOnlyCodedDrugs && Boolean(this.nonCodedDrugconcept)
  getDrugConceptSet = () => this.inputOptionsConfig.drugConceptSet
  isDropDown = () => Boolean(this.inputOptionsConfig.isDropDown && this.getDrugConceptSet())
  isAutoComplete = () => !this.isDropDown()

  /** A drug is chosen in one of three ways. */
  isDropDownForGivenConceptSet = () => this.isDropDown()
  isAutoCompleteForGivenConceptSet = () => this.isAutoComplete() && Boolean(this.getDrugConceptSet())
  isAutoCompleteForAllConcepts = () => !this.getDrugConceptSet()

  /** The configured label of a field when it has a translation, else the usual one. */
  translate(field: string | null, defaultKey: string): string {
    const key = field ? this.inputOptionsConfig.labels?.[field] : undefined
    const label = key && this.texts.translate(key)
    return label && label !== key ? label : this.texts.translate(defaultKey)
  }

  private offered(kind: keyof MasterLists): readonly Named[] {
    const names = this.inputOptionsConfig[kind]
    return names ? this[kind].filter(({ name }) => names.includes(name)) : this[kind]
  }
}
