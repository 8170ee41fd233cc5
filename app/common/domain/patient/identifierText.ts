import type { PatientIdentifier, PatientRecord } from '../../records/patient'

/** Each entry carries the texts that the device finds the patient by. What was taken back finds nobody. */
export function withSearchTexts(identifiers: readonly PatientIdentifier[]): PatientIdentifier[] {
  const live = identifiers.flatMap(({ identifier, identifierType: type, voided }) =>
    voided || !type || typeof type === 'string' ? [] : { type, text: identifier || undefined },
  )
  const others = live.filter(({ type }) => !type.primary)
  const search = {
    primaryIdentifier: live.find(({ type }) => type.primary)?.text,
    extraIdentifiers: Object.fromEntries(others.map(({ type, text }) => [type.name || type.display, text])),
  }
  return identifiers.map(identifier => ({ ...identifier, ...search }))
}

/** The number of the primary kind, as the device has it. */
export const primaryIdentifierOf = ({ identifiers }: PatientRecord) => identifiers?.[0]?.primaryIdentifier

/** A patient's own number. */
export const identifierText = (patient: PatientRecord): string | null | undefined =>
  primaryIdentifierOf(patient) || patient.identifiers?.find(({ voided }) => !voided)?.identifier

/** Who is meant, for a sentence that is read on another patient's page: "Sanu Bohara ZAN200345". */
export function nameAndNumber(patient: PatientRecord): string {
  const { names, preferredName } = patient.person
  const { givenName, familyName } = names?.[0] ?? preferredName ?? {}
  return [givenName, familyName, identifierText(patient)].filter(Boolean).join(' ')
}
