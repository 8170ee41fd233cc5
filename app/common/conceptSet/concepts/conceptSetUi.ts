/** The concepts behind a search that takes free text too. Their identifiers are looked up at the server. */
export interface FreeTextSearch {
  readonly codedConceptName?: string
  readonly conceptSetName?: string
  codedConceptUuid?: string
  conceptSetUuid?: string
}

/** How the implementation wants the field of one concept. What is absent is off. */
export interface ConceptSettings {
  readonly required?: boolean
  readonly allowAddMore?: boolean | number
  /** How many fields a new form has. */
  readonly multiple?: number
  readonly defaultValue?: unknown
  readonly disableAddNotes?: boolean
  readonly hideAbnormalButton?: boolean | null

  readonly autocomplete?: boolean | number
  readonly dropdown?: boolean
  readonly multiSelect?: boolean | number
  readonly freeTextAutocomplete?: boolean | FreeTextSearch
  /** The question whose answers are offered in the place of the concept's own. */
  readonly answersConceptName?: string
  readonly codedConceptName?: string
  readonly nonCodedConceptName?: string
  readonly durationRequired?: boolean

  readonly stepper?: boolean | number
  readonly conciseText?: boolean | number
  readonly allowFutureDates?: boolean
  readonly displayMonthAndYear?: boolean
  readonly minYear?: number
  readonly maxYear?: number

  readonly grid?: boolean
  readonly isTabular?: boolean

  readonly [setting: string]: unknown
}

/** Settings by concept name. The entry `defaults` holds default values, by concept name too. */
export type ConceptSetUi = Readonly<Record<string, ConceptSettings | undefined>>

export const NO_SETTINGS: ConceptSettings = {}

/** Configurations write a switch as true or as 1. */
export const isOn = (setting: unknown): boolean => Number(setting) === 1
