import { sameName } from '../observation/displayEntries'

export const AGE = 'Age'

export interface GraphSettings {
  readonly yAxisConcepts?: readonly string[]
  /** "Age", "observationdatetime", or the concept whose value is the x value. */
  readonly xAxisConcept?: string
  readonly numberOfVisits?: number
  /** The name of a file of reference lines. */
  readonly referenceData?: string
  /** Follows the label of the x axis. */
  readonly unit?: string
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
}

/** What a graph draws against what. It is a copy: the configuration is shared with every later drawing. */
export class ObservationGraphConfig {
  yAxisConcepts: readonly string[]
  lowNormal?: number | null
  hiNormal?: number | null
  readonly xAxisConcept: string
  readonly numberOfVisits?: number
  readonly unit?: string
  private readonly referenceData?: string

  constructor({ yAxisConcepts = [], xAxisConcept = '', numberOfVisits, referenceData, unit }: GraphSettings = {}) {
    this.yAxisConcepts = yAxisConcepts
    this.referenceData = yAxisConcepts.length === 1 ? referenceData : undefined
    this.xAxisConcept = this.referenceData ? AGE : xAxisConcept
    this.numberOfVisits = numberOfVisits
    this.unit = unit
  }

  /** Why there is nothing to draw. */
  faultOf(title: string): string | undefined {
    if (!this.yAxisConcepts.length) return `y axis not defined for graph: ${title}`
    return this.xAxisConcept ? undefined : `x axis not defined for graph: ${title}`
  }

  displayForAge(): boolean {
    return sameName(this.xAxisConcept, AGE)
  }

  displayForObservationDateTime(): boolean {
    return sameName(this.xAxisConcept, 'observationdatetime')
  }

  displayForConcept(): boolean {
    return !this.displayForAge() && !this.displayForObservationDateTime()
  }

  getAllConcepts(): readonly string[] {
    return this.displayForConcept() ? [...this.yAxisConcepts, this.xAxisConcept] : this.yAxisConcepts
  }

  shouldDrawReferenceLines(): boolean {
    return Boolean(this.referenceData)
  }

  getReferenceDataFileName(): string {
    return this.referenceData ?? ''
  }
}
