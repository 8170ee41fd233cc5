/*
 * Keeps the relationships on the patient form: saved ones are listed and removed, new ones grow as
 * rows until each has a type and a person. For a patient, typed text goes to a search on this
 * device and, unless that finds the exact number, at the server; the outcome is written into the
 * row as a person, candidates or a state. For a provider, the person comes from a chosen
 * suggestion. Before a save, objection waits for running lookups and names what is still open.
 * Lists on the patient are replaced, not changed in place.
 */
import { when } from 'mobx'
import type { PatientForm } from '../../common/domain/registration/patient'
import {
  type Candidate,
  nameOfRelative,
  type RelatedPerson,
  type Relationship,
  RelationshipRow,
  type RelationshipType,
} from '../../common/domain/registration/relationships'
import { stateAfter } from '../../common/page/load/load'
import type { Envelope, Results } from '../../common/records/common'
import type { ProviderRecord } from '../../common/records/user'
import { VILLAGE } from '../patient/patientService'
import type { RegistrationServices } from '../registrationServices'
import { pageOf, type ResultRow, resultRow } from '../search/resultRows'

export interface ProviderSuggestion {
  readonly value: string
  /**
   * The name of the provider's person, or an empty text when there is none.
   */
  readonly foundBy: string
  /** Of the provider's person. */
  readonly uuid: string
  /**
   * Falls back to the person's name when the provider has no identifier. Once chosen, it is what
   * the row shows.
   */
  readonly identifier: string
}

export type ProviderAnswer = Envelope<Results<ProviderRecord>>

/** Who has exactly this number. A search also finds those whose name or number only holds what was typed. */
function ownerOf(number: string, hits: readonly ResultRow[]): ResultRow | undefined {
  // Case doesn't matter but length does: "ab12" finds "AB12" and not "AB123". Primary identifiers
  // of all hits are tried before any extra one, so an extra number can't win over another person's
  // primary number.
  const isTyped = (own: string | null | undefined) => own?.toLowerCase() === number.toLowerCase()
  return (
    hits.find(hit => isTyped(hit.identifier)) ?? hits.find(hit => Object.values(hit.extraIdentifiers).some(isTyped))
  )
}

/**
 * Zero is kept, because a baby's age may be 0: a name, 0 and no sex give "name, 0".
 */
const joined = (...parts: readonly unknown[]) => parts.filter(part => part || part === 0).join(', ')

/** Edits a patient's relationships. */
export class PatientRelationshipController {
  readonly relationshipTypes: readonly RelationshipType[]

  constructor(
    private readonly services: Pick<RegistrationServices, 'patientService' | 'providerService' | 'settings'>,
    readonly patient: PatientForm,
  ) {
    this.relationshipTypes = services.settings.relationshipTypes
  }

  get saved(): readonly Relationship[] {
    return this.patient.relationships.filter(({ voided }) => !voided)
  }

  /** Nothing without a type that the hospital knows. */
  getChosenRelationshipType(relationship: Relationship): 'patient' | 'provider' | undefined {
    // A known type that doesn't say whom it looks for means a patient.
    const type = this.typeOf(relationship)
    return type && (type.searchType ?? 'patient')
  }

  getRelationshipTypeForDisplay(relationship: Relationship): string {
    // With the patient as person A the label is aIsToB, otherwise bIsToA. New rows offer the
    // aIsToB labels.
    return this.typeOf(relationship)?.[this.startsHere(relationship) ? 'aIsToB' : 'bIsToA'] ?? ''
  }

  relatedPerson(relationship: Relationship): RelatedPerson | undefined {
    return this.startsHere(relationship) ? relationship.personB : relationship.personA
  }

  /** Keeps exactly one empty row at hand. */
  clearRelationshipRow(row: RelationshipRow, typeUuid: string | null): void {
    // The type changes first, and then the other rows without one are dropped. Choosing a type in
    // the empty row of [A, empty] gives [A, row, new empty]; clearing A instead leaves [A] as the
    // empty row.
    row.changeType(typeUuid)
    const rows = this.patient.newlyAddedRelationships.filter(other => other === row || other.relationshipType)
    this.patient.newlyAddedRelationships = typeUuid ? [...rows, new RelationshipRow()] : rows
  }

  removeRow(row: RelationshipRow): void {
    this.patient.newlyAddedRelationships = this.patient.newlyAddedRelationships.filter(other => other !== row)
  }

  /** One that the server knows leaves a mark; of any other nothing is left. */
  removeRelationship(relationship: Relationship): void {
    const { patient } = this
    patient.relationships = patient.relationships.filter(other => other !== relationship)
    if (relationship.uuid)
      patient.deletedRelationships = [...patient.deletedRelationships, { ...relationship, voided: true }]
  }

  typeIdentifier(row: RelationshipRow, text: string): void {
    row.patientIdentifier = text
    // An answer belongs to the text it was found for. If it stayed, the changed text would count
    // as answered and not be looked up.
    row.forgetPerson()
  }

  /** When the field is left. A text that has its answer is not asked again. */
  async searchByPatientIdentifier(row: RelationshipRow): Promise<void> {
    const identifier = row.patientIdentifier.trim()
    // 'empty' is an answer, but a failed lookup is not, so leaving the field again tries once
    // more.
    const isAnswered = row.personB || row.candidates.length > 0 || row.lookup === 'empty'
    if (!identifier || isAnswered || row.lookup === 'loading') return
    // Set before the wait, so that a second call for the same row turns back at the check above.
    row.lookup = 'loading'
    const found = await this.findPatient(identifier)
    // The text may have changed during the wait; an answer to the old one is dropped.
    if (row.patientIdentifier.trim() === identifier) Object.assign(row, found)
  }

  /** What to say of the first new relationship without its person, once nobody is being looked for any more. */
  async objection(): Promise<string | undefined> {
    // The spare row has no type and is left out, so it can't hold up a save.
    const rows = this.patient.newlyAddedRelationships.filter(({ relationshipType }) => relationshipType)
    await when(() => rows.every(({ lookup }) => lookup !== 'loading'))
    // Read after the wait, when the answers are in the rows. A lookup's fields are all assigned
    // before this code continues, so a person just found is seen.
    const open = rows.find(({ personB }) => !personB)
    if (!open) return undefined
    return open.candidates.length ? 'REGISTRATION_WHICH_PERSON_KEY' : 'REGISTRATION_LABEL_VALID_PATIENT_IDENTIFIER'
  }

  getProviderList(text: string): Promise<ProviderAnswer> {
    return this.services.providerService.search(text)
  }

  getProviderDataResults({ data }: ProviderAnswer): ProviderSuggestion[] {
    return data.results.flatMap(({ display, identifier, person }) => {
      // A relationship points to a person, so a provider without one can't be offered.
      if (!person) return []
      const { uuid, display: name = '' } = person as RelatedPerson
      return [{ value: display || name, foundBy: name, uuid, identifier: String(identifier || name) }]
    })
  }

  typeProvider(row: RelationshipRow, text: string): void {
    row.providerName = text
    row.forgetPerson()
  }

  providerSelected(row: RelationshipRow, { identifier, uuid }: ProviderSuggestion): void {
    // The uuid is that of the person, not of the provider's record.
    Object.assign(row, { providerName: identifier, personB: { display: identifier, uuid } })
  }

  /** Only a whole number says who is meant. */
  private async findPatient(text: string): Promise<Partial<RelationshipRow>> {
    // Nobody gives 'empty', an exact number gives its owner, and other hits become candidates,
    // even a single one, for the user to confirm. A failure becomes a state of the row, so the
    // lookup doesn't reject.
    try {
      const hits = await this.search(text)
      if (hits.length === 0) return { lookup: 'empty' }
      const owner = ownerOf(text, hits)
      if (!owner) return { lookup: undefined, candidates: hits.map(hit => this.candidateOf(hit)) }
      const { person, content } = this.candidateOf(owner)
      return { lookup: undefined, personB: person, content }
    } catch (failure) {
      return { lookup: stateAfter(failure) }
    }
  }

  /**
   * A mother who was registered here this morning has no number yet, and the server doesn't know her. Other relatives may
   * live where this device doesn't work.
   */
  private async search(text: string): Promise<readonly ResultRow[]> {
    const { patientService } = this.services
    const query = { query: text, addressSearchResultsConfig: [VILLAGE] }
    // Nobody can be their own relative, so the patient is taken out of both searches.
    const isOther = ({ uuid }: ResultRow) => uuid !== this.patient.uuid
    const here = (await pageOf(patientService, query, () => true)).filter(isOther)
    // The server is asked unless someone here has exactly this number. If it fails, the hits from
    // here are used without it; with no hits the failure is passed on, so that it isn't mistaken
    // for "nobody found".
    const atServer = ownerOf(text, here)
      ? []
      : await patientService.searchByIdentifier(text).then(
          ({ data }) => data.pageOfResults.map(resultRow).filter(isOther),
          failure => (here.length > 0 ? [] : Promise.reject(failure)),
        )
    // Someone known in both places appears once, as found here.
    return [...here, ...atServer.filter(({ uuid }) => here.every(known => known.uuid !== uuid))]
  }

  private candidateOf(hit: ResultRow): Candidate {
    const { uuid, identifier, givenName, age, gender, addressFieldValue } = hit
    const display = nameOfRelative(hit)
    // The code is put in upper case before it is looked up, so "f" and "F" get the same text. The
    // description adds village and identifier to tell people of the same name apart.
    const sex = this.services.settings.genderMap[gender?.toUpperCase() ?? '']
    return {
      person: { display, uuid },
      content: joined(givenName, age, sex),
      description: joined(display, age, sex, addressFieldValue[VILLAGE], identifier),
    }
  }

  private typeOf({ relationshipType }: Relationship): RelationshipType | undefined {
    // Undefined when the settings don't have the type; the callers then show no label and no link.
    return this.relationshipTypes.find(({ uuid }) => uuid === relationshipType?.uuid)
  }

  private startsHere({ personA }: Relationship): boolean {
    // A relationship without a person A counts as the patient's own side, so its person B is the
    // relative.
    return !personA || personA.uuid === this.patient.uuid
  }
}
