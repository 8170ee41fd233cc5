/*
 * Turns a patient as the server sends it into the form that the device stores, without changing
 * the record passed in. Attributes and identifiers are gone through separately, both against the
 * types the device knows, and an unknown type is no error. The texts for the search are added
 * last, once the identifiers are marked as primary or not.
 */
import { withSearchTexts } from '../../../domain/patient/identifierText'
import type { NamedRecord } from '../../../records/common'
import type { AttributeTypeRow } from '../../../records/metadata'
import type { PatientIdentifier, PatientRecord, PersonAttribute } from '../../../records/patient'

export interface IdentifierTypeRecord extends NamedRecord {
  readonly primary?: boolean
}

/** What the device knows of the types that a patient's identifiers and attributes name. */
export interface KnownTypes {
  readonly attributes: readonly AttributeTypeRow[]
  readonly identifiers: readonly IdentifierTypeRecord[]
}

const CODED = 'org.openmrs.Concept'

/**
 * A patient of the server as it is stored: coded answers as their text, and each identifier with what the search on the
 * device needs.
 */
export function preparePatient(patient: PatientRecord, types: KnownTypes): PatientRecord {
  const { attributes } = patient.person
  return {
    ...patient,
    person: {
      ...patient.person,
      ...(attributes && { attributes: attributes.map(attribute => withAnswerAsText(attribute, types)) }),
    },
    identifiers: prepareIdentifiers(patient.identifiers ?? [], types),
  }
}

function withAnswerAsText(attribute: PersonAttribute, types: KnownTypes): PersonAttribute {
  const { attributeType, value, voided } = attribute
  const type = types.attributes.find(({ uuid }) => uuid === attributeType.uuid)
  // All of these must hold before a value is replaced. The check for an object also lets a patient
  // pass who has been through here before, as the value is a text by then.
  if (voided || attributeType.retired || type?.format !== CODED || !value || typeof value !== 'object') return attribute
  const answer = value as NamedRecord
  return { ...attribute, value: answer.display, hydratedObject: answer.uuid }
}

function prepareIdentifiers(
  identifiers: readonly PatientIdentifier[],
  types: KnownTypes,
): readonly PatientIdentifier[] {
  const typed = identifiers.map(identifier => {
    // A type may come as a bare uuid, as an object or not at all; below, it is always an object.
    const type: NamedRecord =
      typeof identifier.identifierType === 'string'
        ? { uuid: identifier.identifierType }
        : (identifier.identifierType ?? { uuid: '' })
    // A retired type is never primary, even if the device still lists it as such.
    const primary = !type.retired && types.identifiers.some(known => known.uuid === type.uuid && known.primary)
    return { ...identifier, identifierType: { ...type, primary } }
  })
  return withSearchTexts(typed)
}
