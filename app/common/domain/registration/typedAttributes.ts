import type { PatientRecord, PersonAttribute } from '../../records/patient'
import { attributeFormats } from './attributeFormatter'

interface TypeOfAttribute {
  readonly uuid: string
  readonly format?: string | null
}

/** A field with a pattern takes any text, such as "007", which a number would not give back. */
const readNumber = ({ value }: PersonAttribute) => (String(Number(value)) === String(value) ? Number(value) : value)

/** Stored values are texts; forms work with what these mean. */
const readers: Readonly<Record<string, (attribute: PersonAttribute) => unknown>> = {
  [attributeFormats.integer]: readNumber,
  [attributeFormats.decimal]: readNumber,
  [attributeFormats.boolean]: ({ value }) => value === true || value === 'true',
  [attributeFormats.concept]: ({ value, hydratedObject }) => ({ display: value, uuid: hydratedObject }),
}

/** The patient with its attribute values in the types that the registration forms edit. */
export function withTypedAttributes(patient: PatientRecord, types: readonly TypeOfAttribute[]): PatientRecord {
  const typed = (attribute: PersonAttribute): PersonAttribute => {
    const read = readers[types.find(({ uuid }) => uuid === attribute.attributeType.uuid)?.format ?? '']
    return read && !attribute.voided ? { ...attribute, value: read(attribute) } : attribute
  }
  return { ...patient, person: { ...patient.person, attributes: patient.person.attributes?.map(typed) } }
}
