export interface UniformDosing {
  readonly dose?: number | null
  readonly doseFraction?: { readonly label?: string; readonly value: number } | null
  readonly doseUnits?: string
  readonly frequency?: string
}

/** The dose with its fraction; none when there is neither. */
export const calculateUniformDose = ({ dose, doseFraction }: UniformDosing): number | undefined =>
  Number(dose ?? 0) + (doseFraction?.value ?? 0) || undefined
