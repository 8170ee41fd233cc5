/*
 * Builds one `Identifier` for each configured kind, either blank with a source preselected or
 * filled from the saved numbers, and hands them out as the primary one and the extra ones.
 */
import type { PatientIdentifier } from '../../records/patient'
import { Identifier, type IdentifierType } from './identifier'

interface Services {
  readonly patientConfiguration: { readonly identifierTypes: readonly IdentifierType[] }
  readonly preferences: { readonly hasOldIdentifier: boolean; readonly identifierPrefix?: string }
}

interface PatientNumbers {
  readonly primaryIdentifier: Identifier | undefined
  readonly extraIdentifiers: readonly Identifier[]
}

/**
 * Both tests are strict: a kind is extra only with `primary: false`, and of several primary kinds
 * the first counts.
 */
const split = (identifiers: readonly Identifier[]): PatientNumbers => ({
  primaryIdentifier: identifiers.find(({ identifierType }) => identifierType.primary === true),
  extraIdentifiers: identifiers.filter(({ identifierType }) => identifierType.primary === false),
})

/** Makes one identifier for each kind of number that the hospital knows. */
export class Identifiers {
  constructor(private readonly services: Services) {}

  create(): PatientNumbers {
    return split(this.services.patientConfiguration.identifierTypes.map(type => this.newIdentifier(type)))
  }

  mapIdentifiers(saved: readonly PatientIdentifier[]): PatientNumbers {
    return split(this.services.patientConfiguration.identifierTypes.map(type => new Identifier(type).map(saved)))
  }

  private newIdentifier(type: IdentifierType): Identifier {
    const { hasOldIdentifier, identifierPrefix } = this.services.preferences
    const sources = type.identifierSources ?? []
    const identifier = new Identifier(type)
    if (type.primary) identifier.hasOldIdentifier = hasOldIdentifier
    // The preferred prefix counts for the primary kind only. With the sources ZAN and VIL, VIL
    // picks the second, and a prefix that matches none falls back to the first.
    identifier.selectedIdentifierSource =
      (type.primary ? sources.find(({ prefix }) => prefix === identifierPrefix) : undefined) ?? sources[0]
    return identifier
  }
}
