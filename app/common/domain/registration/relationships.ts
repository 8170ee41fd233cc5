import { model } from '../../page/model'
import type { PersonName } from '../../records/patient'
import type { DateValue } from '../../util/dates/dateUtil'

export interface RelationshipType {
  readonly uuid: string
  readonly aIsToB?: string
  readonly bIsToA?: string
  /** Among whom the other person is looked for; patients, unless it says otherwise. */
  readonly searchType?: 'patient' | 'provider'
}

export interface RelatedPerson {
  readonly uuid: string
  readonly display?: string
}

/** The short form in which a relationship names a patient. */
export const nameOfRelative = ({ givenName, familyName }: Pick<PersonName, 'givenName' | 'familyName'>): string =>
  [givenName, familyName].filter(Boolean).join(' ')

/** Somebody who may be meant, with a few words that tell namesakes apart. */
export interface Candidate {
  readonly person: RelatedPerson
  readonly content: string
  /** All that is known of the person, to choose by. */
  readonly description: string
}

/** As it is stored with a patient. One that was entered on the device has neither `uuid` nor `personA`. */
export interface Relationship {
  readonly uuid?: string
  readonly relationshipType?: { readonly uuid?: string }
  readonly personA?: RelatedPerson
  readonly personB?: RelatedPerson
  readonly endDate?: DateValue
  readonly voided?: boolean
}

let lastKey = 0

/** A relationship while it is being entered. */
export class RelationshipRow {
  /** Tells it from the other rows on the screen. */
  readonly key = ++lastKey
  relationshipType: { readonly uuid: string } | undefined = undefined
  patientIdentifier = ''
  providerName = ''
  personB: RelatedPerson | undefined = undefined
  /** A few words that tell the patient who was found from a namesake. */
  content = ''
  /** Several people whom the typed text may mean. */
  candidates: readonly Candidate[] = []
  endDate: Date | null = null
  /** Why there is no person for what was typed. */
  lookup: 'loading' | 'empty' | 'failed' | 'needsServer' | 'notOnDevice' | undefined = undefined

  constructor() {
    model(this)
  }

  /** Nothing that was entered for another type holds for this one. */
  changeType(uuid: string | null): void {
    Object.assign(this, { patientIdentifier: '', providerName: '', endDate: null })
    this.relationshipType = uuid ? { uuid } : undefined
    this.forgetPerson()
  }

  forgetPerson(): void {
    Object.assign(this, { personB: undefined, content: '', candidates: [], lookup: undefined })
  }

  choose({ person, content }: Candidate): void {
    Object.assign(this, { personB: person, content })
  }

  toRecord(): Relationship {
    const { relationshipType, personB, endDate } = this
    return { relationshipType, personB, ...(endDate && { endDate }) }
  }
}

interface EditedRelationships {
  readonly relationships: readonly Relationship[]
  readonly newlyAddedRelationships: readonly RelationshipRow[]
  readonly deletedRelationships: readonly Relationship[]
}

/**
 * What a save stores: those that stay, the new ones, and the marks of those removed. The form's lists stay as they are.
 */
export const relationshipsToSave = (patient: EditedRelationships): Relationship[] => [
  ...patient.relationships,
  ...patient.newlyAddedRelationships.filter(row => row.relationshipType).map(row => row.toRecord()),
  ...patient.deletedRelationships,
]
