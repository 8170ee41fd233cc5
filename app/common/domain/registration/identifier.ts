import { model } from '../../page/model'
import type { NamedRecord } from '../../records/common'
import type { PatientIdentifier } from '../../records/patient'
import { withoutBlanks } from '../../util/text/text'

interface IdentifierSource {
  readonly uuid: string
  readonly prefix: string
}

/** A kind of patient number. The server makes numbers for the kinds that have sources. */
export interface IdentifierType extends NamedRecord {
  readonly primary?: boolean
  readonly required?: boolean
  readonly identifierSources?: readonly IdentifierSource[]
}

export const typeUuid = (type: PatientIdentifier['identifierType']) => (typeof type === 'object' ? type.uuid : type)

/** A live one comes before one that was taken back. */
export function identifierOfType(
  identifiers: readonly PatientIdentifier[] | undefined,
  type: PatientIdentifier['identifierType'],
): PatientIdentifier | undefined {
  const ofType = identifiers?.filter(({ identifierType }) => typeUuid(identifierType) === typeUuid(type))
  return ofType?.find(({ voided }) => !voided) ?? ofType?.[0]
}

/**
 * One number of a patient while it is being registered or edited: `registrationNumber` is what people type, here and in
 * the search, and `identifier` the whole text with its prefix. On stored patients every entry repeats the text of the
 * primary kind as `primaryIdentifier`.
 */
export class Identifier {
  preferred: boolean | undefined
  voided = false
  selectedIdentifierSource?: IdentifierSource
  /** The number stands on a card that the patient has already, and is typed in. */
  hasOldIdentifier?: boolean
  registrationNumber?: string | null
  identifier?: string | null
  uuid?: string
  /** It was saved with a source and without a text: the server makes one when it gets the patient. */
  isAwaited = false
  /** It was typed in, and the server has not taken it yet. Somebody else may have it. */
  isUnconfirmed = false

  constructor(readonly identifierType: IdentifierType) {
    this.preferred = identifierType.primary
    model(this)
  }

  private get sources(): readonly IdentifierSource[] {
    return this.identifierType.identifierSources ?? []
  }

  /** A scanned card gives the prefix with the number, and twice it would be a new one. Digits may well stand twice. */
  private sourceIn(number: string): IdentifierSource | undefined {
    return this.sources.find(({ prefix }) => /\D/.test(prefix) && number.toUpperCase().startsWith(prefix.toUpperCase()))
  }

  /** What people see. A voided identifier keeps its text for the server only. */
  get text(): string {
    return (!this.voided && this.identifier) || ''
  }

  hasIdentifierSources(): boolean {
    return this.sources.length > 0
  }

  isPrimary(): boolean {
    return this.identifierType.primary === true
  }

  hasIdentifierSourceWithEmptyPrefix(): boolean {
    return this.sources.length === 1 && this.sources[0]?.prefix === ''
  }

  isIdentifierRequired(): boolean {
    return this.hasOldIdentifier || (!this.hasIdentifierSources() && this.identifierType.required === true)
  }

  /** Forms the identifier anew after its number or source has changed. Blanks around it would hide a twin. */
  generate(): void {
    const number = withoutBlanks(this.registrationNumber)
    if (number) {
      const given = this.sourceIn(number)?.prefix
      this.identifier = given
        ? given + number.slice(given.length)
        : (this.selectedIdentifierSource?.prefix ?? '') + number
      this.voided = false
    } else if (this.uuid) this.voided = true
    else this.identifier = null
  }

  clearRegistrationNumber(): void {
    this.registrationNumber = null
    this.identifier = null
  }

  /** Takes over the saved number of this kind, if the patient has one. */
  map(saved: readonly PatientIdentifier[]): this {
    const own = identifierOfType(saved, this.identifierType)
    if (!own) return this
    const { identifier, preferred, voided = false, uuid } = own
    this.isAwaited = !identifier && own.selectedIdentifierSource !== undefined
    this.isUnconfirmed = Boolean(identifier) && !uuid
    // What is typed in its place may lack the prefix, as it did at first.
    this.selectedIdentifierSource = this.isUnconfirmed ? this.sourceIn(String(identifier)) : undefined
    return Object.assign(this, { registrationNumber: voided ? null : identifier, identifier, preferred, voided, uuid })
  }

  toRecord(): PatientIdentifier {
    const {
      identifierType,
      preferred,
      voided,
      selectedIdentifierSource,
      hasOldIdentifier,
      registrationNumber,
      identifier,
      uuid,
    } = this
    return {
      identifierType,
      preferred,
      voided,
      selectedIdentifierSource,
      hasOldIdentifier,
      registrationNumber,
      identifier,
      uuid,
    }
  }
}
