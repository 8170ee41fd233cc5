/** The primary diagnoses, then all others, each in the order given. */
export const primaryDiagnosisFirst = <T extends { isPrimary(): boolean }>(diagnoses: readonly T[] = []): T[] => [
  ...diagnoses.filter(diagnosis => diagnosis.isPrimary()),
  ...diagnoses.filter(diagnosis => !diagnosis.isPrimary()),
]
