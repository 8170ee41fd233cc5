import type { Answer, Concept as ControlConcept } from '../../contracts'
import type { NumericContext } from '../contracts'

/** A concept as the server gives it in full representation. */
export interface ServerConcept extends NumericContext {
  readonly uuid: string
  readonly name: { readonly name: string }
  readonly datatype: { readonly name: string }
  readonly conceptClass: { readonly name: string }
  readonly handler?: string
  readonly set?: boolean
  readonly setMembers?: readonly ServerConcept[]
  readonly descriptions?: readonly { readonly display: string }[]
  readonly answers?: readonly Answer[]
  readonly allowDecimal?: boolean
}

export const withoutAbsent = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T

/** Every one of its fields, so that those which a concept lacks replace those of the concept before it. */
export const numericContextOf = ({ units, hiNormal, lowNormal, hiAbsolute, lowAbsolute }: NumericContext) => ({
  units,
  hiNormal,
  lowNormal,
  hiAbsolute,
  lowAbsolute,
})

const identityOf = ({ name, uuid, datatype, conceptClass, handler }: ServerConcept) => ({
  name: name.name,
  uuid,
  datatype: datatype.name,
  conceptClass: conceptClass.name,
  conceptHandler: handler,
})

/** A concept as the question of one control, without its units and ranges. */
export function asQuestion(concept: ServerConcept): ControlConcept {
  const [description] = concept.descriptions ?? []
  return withoutAbsent({
    ...identityOf(concept),
    description: description && { value: description.display },
    answers: concept.answers,
    properties: withoutAbsent({ allowDecimal: concept.allowDecimal }),
  })
}

/** Gives a server's concept the shape in which control definitions carry it. */
export class Concept {
  constructor(private readonly concept: ServerConcept) {}

  getConcept(): ControlConcept {
    const { set, setMembers = [] } = this.concept
    if (set) {
      const members = setMembers.map(member => new Concept(member).getConcept())
      return withoutAbsent({ ...identityOf(this.concept), set, setMembers: members })
    }
    const { answers, properties, ...question } = asQuestion(this.concept)
    return withoutAbsent({ ...question, ...this.getNumericContext(), answers, properties })
  }

  getNumericContext(): NumericContext {
    return withoutAbsent(numericContextOf(this.concept))
  }
}
