import type { UniformDosing, VariableDosing, WrittenDose } from '../dose'
import type { TreatmentConfig } from './treatmentConfig'

export interface LineDrug {
  readonly uuid?: string
  readonly name?: string
  readonly form?: string | null
}

/** A line that was to be stopped and is kept: what was saved of a stop counts no more for it, only its dates do. */
export type Mark = 'edited' | 'toStop' | 'kept'

/** What the texts and the arithmetic of a prescription's line read of it. */
export interface Line {
  readonly config?: TreatmentConfig
  readonly uniformDosingType: UniformDosing
  readonly variableDosingType: VariableDosing
  readonly writtenDose?: WrittenDose
  readonly doseUnits: string | undefined
  readonly route?: string
  readonly asNeeded: boolean
  readonly instructions?: string
  readonly additionalInstructions?: string
  readonly duration?: number | null
  readonly durationUnit?: string
  readonly durationInDays: number
  readonly quantity?: number | null
  readonly quantityUnit?: string
  readonly simpleDrugForm: boolean
  readonly effectiveStartDate: Date | null
  readonly effectiveStopDate?: Date | null
  readonly span: Readonly<Record<string, number>>
  isUniformDosingType(): boolean
  getFrequency(): string
  getDescription(): string
}
