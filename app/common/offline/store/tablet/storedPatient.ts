import type { PatientProfile, PatientRecord, PersonAttribute } from '../../../records/patient'

type Beside = Pick<PatientProfile, 'image' | 'relationships' | 'edited'>

/** The shell keeps a patient and nothing beside her, so the photo and the like travel in this field of the record. */
interface ShellPatient extends PatientRecord {
  readonly keptBeside?: Beside
}

export interface ShellProfile {
  readonly patient: ShellPatient
}

/** Relationships are never sent, so a patient who comes from the server without any keeps those of the device. */
export function forShell({ patient, ...beside }: PatientProfile, before: ShellProfile | undefined): ShellProfile {
  const relationships: readonly unknown[] | undefined =
    beside.relationships ?? before?.patient.keptBeside?.relationships
  const keptBeside = { ...beside, ...(relationships && { relationships }) }
  const stored = withAttributes(patient, withValue)
  return { patient: Object.keys(keptBeside).length > 0 ? { ...stored, keptBeside } : stored }
}

export function fromShell(stored: ShellProfile | undefined): PatientProfile | undefined {
  if (!stored?.patient) return undefined
  const { keptBeside, ...patient } = stored.patient
  return { ...stored, patient: withAttributes(patient, asGiven), ...keptBeside }
}

const withAttributes = (
  patient: PatientRecord,
  change: (attribute: PersonAttribute) => PersonAttribute,
): PatientRecord => {
  const { attributes } = patient.person ?? {}
  return attributes ? { ...patient, person: { ...patient.person, attributes: attributes.map(change) } } : patient
}

/** A shell refuses a patient over an attribute without a value, such as an answer that has lost its name. */
const withValue = (attribute: PersonAttribute): PersonAttribute =>
  attribute.voided ? attribute : { ...attribute, value: attribute.value ?? '' }

/** A shell may give a record's fields in any order; of a coded attribute, `hydratedObject` is to come last. */
function asGiven({ hydratedObject, ...others }: PersonAttribute): PersonAttribute {
  const attribute = others.value === '' ? { ...others, value: null } : others
  return hydratedObject === undefined ? attribute : { ...attribute, hydratedObject }
}
