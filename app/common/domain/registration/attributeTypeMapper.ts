import type { NamedRecord } from '../../records/common'
import { type AttributeAnswer, type AttributeType, attributeFormats } from './attributeFormatter'

export interface ServerAnswer {
  readonly uuid: string
  readonly display: string
  readonly name?: { readonly conceptNameType?: string | null }
  readonly names?: readonly { readonly display: string }[]
}

interface AttributeConcept {
  readonly datatype?: { readonly name?: string } | null
  readonly answers?: readonly ServerAnswer[] | null
}

/** A kind of person or program attribute, as the server describes it. */
export interface ServerAttributeType extends NamedRecord {
  readonly description?: string | null
  readonly sortWeight?: number
  /** Of person attributes. Program attributes have `datatypeClassname` in its place. */
  readonly format?: string | null
  readonly datatypeClassname?: string | null
  readonly datatypeConfig?: string | null
  readonly concept?: AttributeConcept | null
}

/** All that a form needs to ask for an attribute. */
export interface AttributeTypeRecord extends AttributeType {
  readonly sortWeight?: number
  readonly fullySpecifiedName: string
  /** The label of its field. */
  readonly description: string
  readonly answers: readonly AttributeAnswer[]
  readonly required: boolean
  readonly concept: AttributeConcept & { readonly dataType?: string }
  readonly pattern?: string
}

/** An answer with a short name beside its full one is shown by the short one. */
export function answerOf({ uuid, display, name, names = [] }: ServerAnswer): AttributeAnswer {
  const [first, second] = names.map(each => each.display)
  if (names.length !== 2 || name?.conceptNameType !== 'FULLY_SPECIFIED' || !first || !second)
    return { fullySpecifiedName: display, description: display, conceptId: uuid }
  const [fullySpecifiedName, description] = first === display ? [first, second] : [second, first]
  return { fullySpecifiedName, description, conceptId: uuid }
}

function recordOf(type: ServerAttributeType, mandatoryNames: readonly string[]): AttributeTypeRecord {
  const { uuid, sortWeight, name = '', concept } = type
  const format = type.format || type.datatypeClassname
  return {
    uuid,
    sortWeight,
    name,
    fullySpecifiedName: name,
    description: type.description || name,
    format,
    answers: concept?.answers?.map(answerOf) ?? [],
    required: mandatoryNames.includes(name),
    concept: { ...concept, dataType: concept?.datatype?.name },
    ...(format === attributeFormats.patternedText && { pattern: type.datatypeConfig ?? undefined }),
  }
}

export class AttributeTypeMapper {
  mapFromOpenmrsAttributeTypes(types: readonly ServerAttributeType[], mandatoryNames?: readonly string[] | null) {
    return { attributeTypes: types.map(type => recordOf(type, mandatoryNames ?? [])) }
  }
}
