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
  return { patient: Object.keys(keptBeside).length > 0 ? { ...patient, keptBeside } : patient }
}

export function fromShell(stored: ShellProfile | undefined): PatientProfile | undefined {
  if (!stored?.patient) return undefined
  const { keptBeside, ...patient } = stored.patient
  return { ...stored, patient: withHydratedLast(patient), ...keptBeside }
}

/** A shell may give a record's fields in any order; of a coded attribute, `hydratedObject` is to come last. */
function withHydratedLast(patient: PatientRecord): PatientRecord {
  const { person } = patient
  if (!person.attributes) return patient
  const reordered = ({ hydratedObject, ...others }: PersonAttribute) =>
    hydratedObject === undefined ? others : { ...others, hydratedObject }
  return { ...patient, person: { ...person, attributes: person.attributes.map(reordered) } }
}
