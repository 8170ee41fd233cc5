import type { NamedRecord } from '../records/common'

interface ConceptName {
  readonly name: string
  readonly conceptNameType?: string | null
}

/** A concept as the server's dictionary hands it out. */
export interface ServerConcept {
  readonly uuid: string
  readonly name: { readonly name?: string; readonly [field: string]: unknown }
  readonly names?: readonly ConceptName[]
  readonly descriptions?: readonly { readonly description: string }[]
  readonly datatype?: { readonly name?: string } | null
  readonly conceptClass?: { readonly name?: string } | null
  readonly [field: string]: unknown
}

/** A concept as forms and displays use it: class, data type and names are texts. */
export interface Concept extends NamedRecord {
  readonly name: string
  readonly shortName?: string | null
  readonly description?: string | null
  readonly set?: boolean
  readonly dataType?: string | null
  readonly conceptClass?: string | null
  readonly hiAbsolute?: number | null
  readonly lowAbsolute?: number | null
  readonly hiNormal?: number | null
  readonly lowNormal?: number | null
  readonly handler?: string | null
  readonly allowDecimal?: boolean | null
  readonly answers?: readonly ServerConcept[]
  readonly units?: string | null
  readonly displayString?: string
  readonly names?: readonly ConceptName[]
}

const isServerConcept = (concept: ServerConcept | Concept): concept is ServerConcept =>
  typeof concept.name === 'object' && concept.name !== null && Boolean(concept.name.name)

export class ConceptMapper {
  /** A concept that is mapped already comes back as it is. */
  map(concept: ServerConcept | Concept): Concept
  map(concept: ServerConcept | Concept | null | undefined): Concept | null
  map(concept: ServerConcept | Concept | null | undefined): Concept | null {
    if (!concept) return null
    if (!isServerConcept(concept)) return concept
    const name = concept.name.name ?? ''
    const shortName = concept.names?.find(({ conceptNameType }) => conceptNameType === 'SHORT')?.name ?? null
    return {
      uuid: concept.uuid,
      name,
      shortName,
      description: concept.descriptions?.[0]?.description ?? null,
      set: concept.set,
      dataType: concept.datatype?.name ?? null,
      hiAbsolute: concept.hiAbsolute,
      lowAbsolute: concept.lowAbsolute,
      hiNormal: concept.hiNormal,
      handler: concept.handler,
      allowDecimal: concept.allowDecimal,
      lowNormal: concept.lowNormal,
      conceptClass: concept.conceptClass?.name ?? null,
      answers: concept.answers,
      units: concept.units,
      displayString: shortName || name,
      names: concept.names,
    } as Concept
  }
}
