import type { PatientRecord, PersonAttribute } from '../../records/patient'

interface TypeOfAttribute {
  readonly uuid: string
  readonly format?: string | null
}

/** Stored values are texts; forms work with what these mean. */
const readers: Readonly<Record<string, (attribute: PersonAttribute) => unknown>> = {
  'java.lang.Integer': ({ value }) => Number.parseFloat(String(value)),
  'java.lang.Float': ({ value }) => Number.parseFloat(String(value)),
  'java.lang.Boolean': ({ value }) => value === true || value === 'true',
  'org.openmrs.Concept': ({ value, hydratedObject }) => ({ display: value, uuid: hydratedObject }),
}

/** The patient with its attribute values in the types that the registration forms edit. */
export function withTypedAttributes(patient: PatientRecord, types: readonly TypeOfAttribute[]): PatientRecord {
  const typed = (attribute: PersonAttribute): PersonAttribute => {
    const read = readers[types.find(({ uuid }) => uuid === attribute.attributeType.uuid)?.format ?? '']
    return read && !attribute.voided ? { ...attribute, value: read(attribute) } : attribute
  }
  return { ...patient, person: { ...patient.person, attributes: patient.person.attributes?.map(typed) } }
}
