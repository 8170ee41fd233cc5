import type { Translation } from '../../page/translation'
import type { PatientRecord, PersonAddress, PersonAttribute, PersonRecord } from '../../records/patient'
import { recordNames } from '../../util/constants/constants'
import { calendarDay, calendarDayText } from '../../util/dates/calendarDay'
import { DateUtil } from '../../util/dates/dateUtil'
import { escapeMarkup } from '../../util/text/escapeMarkup'
import { ageParts, unitWord } from './ageParts'
import { identifierText } from './identifierText'
import { JPEG } from './photo'

interface AttributeType {
  readonly uuid: string
  readonly name: string
  readonly description?: string | null
  readonly format?: string | null
}

/** The server's patient configuration, empty while none was loaded. */
interface PatientConfig {
  readonly personAttributeTypes?: readonly AttributeType[]
}

export interface DisplayedAttribute {
  readonly label?: string | null
  readonly value: unknown
  readonly isDateField: boolean
}

/** A patient as the screens show one: flat, with one further field for each person attribute, named after its type. */
export interface PatientDisplayRecord {
  readonly uuid: string
  readonly givenName?: string | null
  readonly familyName: string
  readonly name: string
  readonly age?: number
  /** Markup, like the other two texts: every value in it is escaped. */
  readonly ageText: string
  readonly genderText: string | null
  readonly bloodGroupText?: string
  readonly gender?: string
  readonly address: PersonAddress
  readonly birthdateEstimated?: boolean
  readonly birthtime: Date | null
  readonly identifier?: string | null
  readonly birthdate?: Date
  readonly registrationDate?: Date
  readonly image: string
  readonly [attribute: string]: unknown
}

interface Sources {
  readonly patientImageUrlByPatientUuid: string
  readonly genderMap?: Readonly<Record<string, string>> | null
}

const span = (text: unknown) => `<span>${escapeMarkup(text)}</span>`

/** A downloaded patient may bring the values that were taken back, too. */
export const standingAttributes = ({ attributes }: PersonRecord): readonly PersonAttribute[] =>
  attributes?.filter(({ voided }) => !voided) ?? []

export class PatientMapper {
  constructor(
    private readonly patientConfig: PatientConfig,
    private readonly sources: Sources,
    private readonly translation: Translation,
  ) {}

  map(patient: PatientRecord): PatientDisplayRecord {
    return { ...this.mapBasic(patient), ...this.mapAttributes(standingAttributes(patient.person)) }
  }

  private mapBasic(patient: PatientRecord): PatientDisplayRecord {
    const { person } = patient
    const { givenName } = person.preferredName ?? {}
    const familyName = person.preferredName?.familyName ?? ''
    const bloodGroup = person.bloodGroup || this.bloodGroupOf(person)
    const { dateCreated } = (person.auditInfo ?? {}) as { readonly dateCreated?: string }
    const birthdate = calendarDay(person.birthdate)
    const registrationDate = calendarDay(person.personDateCreated) ?? DateUtil.parse(dateCreated)
    return {
      uuid: patient.uuid,
      givenName,
      familyName,
      name: `${givenName ?? ''} ${familyName}`,
      // What a device stores of a patient has no age, or the one of that day.
      age: birthdate && DateUtil.diffInYearsMonthsDays(birthdate, DateUtil.now()).years,
      ageText: this.ageText(person),
      gender: person.gender,
      genderText: person.gender ? span(this.sources.genderMap?.[person.gender.toUpperCase()]) : null,
      address: this.mapAddress(person.preferredAddress),
      birthdateEstimated: person.birthdateEstimated as boolean | undefined,
      birthtime: DateUtil.parseServerDateToDate(person.birthtime as string | null),
      ...(bloodGroup ? { bloodGroupText: span(bloodGroup) } : {}),
      ...(patient.identifiers?.length ? { identifier: identifierText(patient) } : {}),
      ...(birthdate && { birthdate }),
      ...(registrationDate && { registrationDate }),
      image: patient.image ? JPEG + patient.image : this.photoAddress(patient),
    }
  }

  /**
   * A page stays open for days. Under one address it would go on showing a photo that has been taken anew since, perhaps
   * because it was of somebody else. All that is shown in one minute shares its photo.
   */
  private photoAddress({ uuid }: PatientRecord): string {
    const minute = DateUtil.now().toISOString().slice(0, 'YYYY-MM-DDTHH:mm'.length)
    return `${this.sources.patientImageUrlByPatientUuid}${encodeURIComponent(uuid)}&q=${minute}`
  }

  private mapAddress(address: PersonAddress | null | undefined): PersonAddress {
    return address ? { ...address, countyDistrict: address.countyDistrict ?? '' } : {}
  }

  private ageText({ birthdate }: PersonRecord): string {
    const parts = ageParts(calendarDay(birthdate)).map(
      part =>
        `${part.count}${part.unit === 'years' ? ' ' : ''}<span> ${escapeMarkup(unitWord(part, key => this.translation.translate(key)))} </span>`,
    )
    return parts.join('')
  }

  /** What a device has saved names the type by its identifier alone. */
  private bloodGroupOf(person: PersonRecord): unknown {
    const type = this.patientConfig.personAttributeTypes?.find(({ name }) => name === 'bloodGroup')
    const found = standingAttributes(person).findLast(
      ({ attributeType }) => attributeType.display === 'bloodGroup' || attributeType.uuid === type?.uuid,
    )
    // The attribute's own text may begin with the name of its type.
    return (found?.value as { readonly display?: string } | null)?.display ?? found?.value ?? found?.display
  }

  private mapAttributes(attributes: readonly PersonAttribute[]): Record<string, DisplayedAttribute> {
    const known = attributes.flatMap(({ attributeType, value }) => {
      const type = this.patientConfig.personAttributeTypes?.find(({ uuid }) => uuid === attributeType.uuid)
      if (!type) return []
      const isDateField = type.format === recordNames.patientAttributeDateFieldFormat
      const shown = { label: type.description, value: isDateField ? calendarDayText(value) : value, isDateField }
      return [[type.name, shown] as const]
    })
    return Object.fromEntries(known)
  }
}

interface PatientMapperSources {
  readonly $zanvikTranslate: Translation
  readonly configurations: { patientConfig(): object; genderMap(): Sources['genderMap'] }
  readonly constants: Pick<Sources, 'patientImageUrlByPatientUuid'>
}

/** A mapper with the reference data that the page has loaded. */
export const patientMapperOf = ({ $zanvikTranslate, configurations, constants }: PatientMapperSources) =>
  new PatientMapper(
    configurations.patientConfig(),
    { patientImageUrlByPatientUuid: constants.patientImageUrlByPatientUuid, genderMap: configurations.genderMap() },
    $zanvikTranslate,
  )
