/*
 * Builds the request that saves a patient from what the registration form holds. Person,
 * identifiers and relationships are put together first, and a photo is added last if there is one.
 * Attributes and relationships are written by their own modules. The date given to the constructor
 * is the day from which a typed age is counted back.
 */
import type { PatientIdentifier, PersonAddress, PersonRecord } from '../../records/patient'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { withoutBlanks } from '../../util/text/text'
import { AttributeFormatter, type AttributeType } from './attributeFormatter'
import type { Identifier } from './identifier'
import { hasParts, type PatientForm, type TypedAge } from './patient'
import { relationshipsToSave } from './relationships'

/** What the server knows of a place. */
export const ADDRESS_FIELDS = [
  'address1',
  'address2',
  'address3',
  'address4',
  'address5',
  'address6',
  'cityVillage',
  'countyDistrict',
  'stateProvince',
  'postalCode',
  'country',
  'latitude',
  'longitude',
] as const
/**
 * Whatever else an address holds is not sent.
 */
const allAddressFileds = ['uuid', 'preferred', ...ADDRESS_FIELDS] as const

/** A patient as it is saved. A new one has no identifier of its own yet. */
export interface PatientProfileRequest {
  readonly patient: {
    readonly uuid?: string
    readonly person: PersonRecord
    readonly identifiers: readonly PatientIdentifier[]
  }
  readonly relationships: readonly unknown[]
  readonly image?: string
}

/**
 * With milliseconds and offset, such as 2024-03-05T00:00:00.000+0530.
 */
export const SERVER_DATE_TIME = 'YYYY-MM-DDTHH:mm:ss.SSSZZ'

/**
 * Undefined instead of null, so that JSON leaves the field out.
 */
const birthdateText = (birthdate: DateValue) =>
  DateUtil.getDateTimeInSpecifiedFormat(birthdate, SERVER_DATE_TIME) ?? undefined

export class CreatePatientRequestMapper {
  constructor(private readonly currentDate: Date) {}

  mapFromPatient(attributeTypes: readonly AttributeType[], patient: PatientForm): PatientProfileRequest {
    const { uuid } = patient
    const [givenName, middleName, familyName] = [patient.givenName, patient.middleName, patient.familyName].map(
      withoutBlanks,
    )
    // `display` joins given and family name only, and skips an empty one so that no stray space
    // remains. The attributes are read from the form itself, where each lies under the name of its
    // type.
    const person = {
      names: [
        {
          givenName,
          middleName,
          familyName,
          display: [givenName, familyName].filter(Boolean).join(' '),
          preferred: false,
        },
      ],
      addresses: [this.addressOf(patient.address)],
      birthdate: this.getBirthdate(patient.birthdate, patient.age),
      birthdateEstimated: patient.birthdateEstimated,
      gender: patient.gender,
      birthtime: DateUtil.parseLongDateToServerFormat(patient.birthtime),
      personDateCreated: patient.registrationDate,
      attributes: new AttributeFormatter().getMrsAttributes(patient, attributeTypes),
      dead: patient.dead,
      deathDate: DateUtil.getDateWithoutTime(patient.deathDate),
      causeOfDeath: patient.causeOfDeath?.uuid ?? '',
      uuid,
    }
    const request = {
      patient: { person, identifiers: this.identifiersOf(patient), uuid },
      relationships: relationshipsToSave(patient),
    }
    return this.setImage(patient, request)
  }

  /** A patient whose birth date nobody knows gets the one that the age gives. */
  getBirthdate(birthdate: DateValue, age: TypedAge | null | undefined): string | undefined {
    // An entered birth date wins over an age.
    if (birthdate) return birthdateText(birthdate)
    if (!hasParts(age)) return undefined
    // Days go first, then months, then years; as months differ in length, another order can give
    // another day. On 15 March 2024 an age of 1 year, 2 months and 10 days leads to 5 March 2024,
    // 5 January 2024 and at last 5 January 2023.
    const afterDays = DateUtil.subtractDays(this.currentDate, age.days)
    return birthdateText(DateUtil.subtractYears(DateUtil.subtractMonths(afterDays, age.months), age.years))
  }

  /**
   * Without a photo the request comes back as it is, with no `image` key.
   */
  setImage<T extends PatientProfileRequest>(patient: Pick<PatientForm, 'getImageData'>, request: T): T {
    const image = patient.getImageData()
    return image ? { ...request, image } : request
  }

  private addressOf(address: PersonAddress): PersonAddress {
    // A field that is present but empty still goes out, while one that the address lacks isn't
    // mentioned.
    const fields = allAddressFileds.filter(field => field in address)
    return Object.fromEntries(fields.map(field => [field, withoutBlanks(address[field])]))
  }

  private identifiersOf({ extraIdentifiers, primaryIdentifier }: PatientForm): PatientIdentifier[] {
    // The primary identifier comes after the extra ones, and may be missing.
    const all = [...extraIdentifiers, primaryIdentifier].filter(
      (identifier): identifier is Identifier => identifier !== undefined,
    )
    // One with a chosen source is kept even without a number; one with neither is left out.
    return all
      .filter(({ selectedIdentifierSource, identifier }) => selectedIdentifierSource || identifier !== undefined)
      .map(({ identifier, selectedIdentifierSource, identifierType, preferred, voided }) => ({
        identifier,
        identifierSourceUuid: selectedIdentifierSource?.uuid,
        identifierPrefix: selectedIdentifierSource?.prefix,
        identifierType: identifierType.uuid,
        preferred,
        voided,
      }))
  }
}
