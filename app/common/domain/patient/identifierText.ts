import type { PatientRecord } from '../../records/patient'

/** A patient's own number. Stored patients carry it on every entry, whichever comes first. */
export const identifierText = ({ identifiers }: PatientRecord): string | null | undefined =>
  identifiers?.[0]?.primaryIdentifier || identifiers?.find(({ voided }) => !voided)?.identifier
