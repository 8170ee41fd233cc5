import type { AttributeTypeRow } from '../../records/metadata'
import type { PatientRecord } from '../../records/patient'
import { calendarDay } from '../../util/dates/calendarDay'
import { identifierText } from './identifierText'
import { standingAttributes } from './patientMapper'

type Attributes = Readonly<Record<string, { readonly description: string; readonly value: unknown }>>

/** The few things about a patient that stand at the head of a page. */
export interface PatientContextRecord {
  readonly uuid: string
  readonly givenName?: string | null
  readonly middleName?: string | null
  readonly familyName: string
  readonly gender?: string
  readonly identifier?: string | null
  /** The server gives a text. */
  readonly birthdate?: Date | string
  readonly additionalPatientIdentifiers?: Readonly<Record<string, string>>
  readonly personAttributes?: Attributes
  readonly programAttributes?: Attributes
}

const filled = <T extends object>(name: string, entries: T) => (Object.keys(entries).length ? { [name]: entries } : {})

export class PatientContextMapper {
  map(
    patient: PatientRecord,
    attributeNames: readonly string[] = [],
    attributeTypes: readonly AttributeTypeRow[] = [],
    extraIdentifierTypeNames: readonly string[] = [],
  ): PatientContextRecord {
    const [name] = patient.person.names ?? []
    if (!name) throw new Error(`The patient ${patient.uuid} has no name`)
    const birthdate = calendarDay(patient.person.birthdate)
    return {
      uuid: patient.uuid,
      givenName: name.givenName,
      familyName: name.familyName || '',
      middleName: name.middleName,
      gender: patient.person.gender,
      ...(patient.identifiers?.length ? { identifier: identifierText(patient) } : {}),
      ...filled('additionalPatientIdentifiers', this.identifiers(patient, extraIdentifierTypeNames)),
      ...(birthdate && { birthdate }),
      ...filled('personAttributes', this.attributes(patient, attributeNames, attributeTypes)),
    }
  }

  private identifiers({ identifiers }: PatientRecord, typeNames: readonly string[]) {
    const known = identifiers?.[0]?.extraIdentifiers ?? {}
    return Object.fromEntries(typeNames.filter(name => known[name]).map(name => [name, known[name]]))
  }

  private attributes({ person }: PatientRecord, names: readonly string[], types: readonly AttributeTypeRow[]) {
    const found = names.flatMap(name => {
      const type = types.find(({ attributeName }) => attributeName === name)
      const attribute =
        type && standingAttributes(person).findLast(({ attributeType }) => attributeType.uuid === type.uuid)
      return attribute ? [[name, { description: name, value: attribute.value }] as const] : []
    })
    return Object.fromEntries(found)
  }
}
