import { observable } from 'mobx'
import { JPEG } from '../patient/photo'
import type { Identifier } from './identifier'
import type { Identifiers } from './identifiers'
import { type Relationship, RelationshipRow } from './relationships'

type Count = number | string | null | undefined

/** An age as it is typed: each part may be missing. */
export interface TypedAge {
  readonly years?: Count
  readonly months?: Count
  readonly days?: Count
}

/** Whether anything of the age was typed, be it 0. */
export const hasParts = (age: TypedAge | null | undefined): age is TypedAge =>
  [age?.years, age?.months, age?.days].some(part => (part ?? '') !== '')

interface Ages {
  create(years?: Count, months?: Count, days?: Count): TypedAge
  fromBirthDate(birthDate: Date): TypedAge
  calculateBirthDate(age: TypedAge): Date
}

/**
 * A patient while being registered or edited. Person attributes stand beside the other fields, under the names of their
 * types.
 */
export interface PatientForm {
  uuid?: string
  givenName?: string
  middleName?: string
  familyName?: string
  gender?: string
  age: TypedAge | null
  birthdate: Date | null
  birthdateEstimated?: boolean
  birthtime?: Date | null
  address: Record<string, unknown>
  image: string
  primaryIdentifier?: Identifier
  extraIdentifiers: readonly Identifier[]
  relationships: readonly Relationship[]
  newlyAddedRelationships: readonly RelationshipRow[]
  deletedRelationships: readonly Relationship[]
  /** The section of relationships is open. */
  hasRelationships?: boolean
  /** The section about a death is open. */
  isDead?: boolean
  dead?: boolean
  deathDate?: Date | null
  causeOfDeath?: { readonly uuid?: string; readonly display?: string } | null
  registrationDate?: Date | null
  /** The caste follows the family name. */
  sameAsLastName?: boolean
  /** As the saved record shows it. */
  name?: string
  [attribute: string]: unknown

  calculateAge(): void
  calculateBirthDate(): void
  /** The name in the local script, for printed cards. */
  fullNameLocal(): string
  /** The photo just taken, as bare Base64; null when there is none. */
  getImageData(): string | null
}

export const PLACEHOLDER = '../images/blank-user.gif'

const text = (...values: readonly unknown[]): string => String(values.find(Boolean) ?? '')

export class Patient {
  constructor(private readonly services: { readonly age: Ages; readonly identifiers: Identifiers }) {}

  create(): PatientForm {
    const { age, identifiers } = this.services
    const fields: PatientForm = {
      address: observable({}, undefined, { deep: false }),
      age: age.create(),
      birthdate: null,
      image: PLACEHOLDER,
      relationships: [],
      newlyAddedRelationships: [new RelationshipRow()],
      deletedRelationships: [],
      ...identifiers.create(),
      calculateAge() {
        this.age = this.birthdate ? age.fromBirthDate(this.birthdate) : age.create(null, null, null)
      },
      calculateBirthDate() {
        this.birthdate = age.calculateBirthDate(this.age ?? {})
      },
      fullNameLocal() {
        const middle = text(this.middleNameLocal, this.middleName)
        return `${text(this.givenNameLocal, this.givenName).trim()} ${middle && `${middle} `}${text(this.familyNameLocal, this.familyName).trim()}`.trim()
      },
      getImageData() {
        return this.image.startsWith('data') ? this.image.replace(JPEG, '') : null
      },
    }
    // Fields come and go with the configured attributes, which only an observable of this kind notices.
    return observable(fields, undefined, { deep: false })
  }
}
