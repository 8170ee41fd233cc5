type UuidsByName = Readonly<Record<string, string>>

export interface VisitType {
  readonly name: string
  readonly uuid: string
}

export interface VisitTypeMapping {
  readonly results?: readonly {
    readonly entity?: { readonly uuid: string }
    readonly mappings?: readonly { readonly name: string }[]
  }[]
}

/** The kinds of encounters and visits that the registration desk can record. */
export class RegistrationEncounterConfig {
  loginLocationToVisitTypeMap: VisitTypeMapping = {}

  constructor(
    readonly conceptData?: unknown,
    readonly encounterTypes?: UuidsByName,
    readonly visitTypes?: UuidsByName,
  ) {}

  getVisitTypesAsArray(): VisitType[] {
    return Object.entries(this.visitTypes ?? {}).map(([name, uuid]) => ({ name, uuid }))
  }

  /** The name of the kind of visit that is usual at a login location. */
  getDefaultVisitType(locationUuid: string | null): string | null {
    const entry = this.loginLocationToVisitTypeMap.results?.findLast(({ entity }) => entity?.uuid === locationUuid)
    return entry?.mappings?.[0]?.name ?? null
  }
}
