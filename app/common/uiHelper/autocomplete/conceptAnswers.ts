import type { Concept } from '../../domain/conceptMapper'
import { holds } from '../../util/text/text'

export interface ConceptAnswerItem {
  readonly label: string
  readonly foundBy: string
  readonly value: string
  readonly concept: Concept
  readonly uuid: string
  readonly name: string
}

const synonymWith = ({ name, names }: Concept, term: string) =>
  names?.find(other => other.name !== name && holds(other.name, term))?.name

/** An answer that is found by another of its names shows both. */
export function answerItem(concept: Concept, term: string): ConceptAnswerItem {
  const { uuid, name } = concept
  const synonym = holds(name, term) ? undefined : synonymWith(concept, term)
  const label = synonym ? `${synonym} => ${name}` : name
  return { label, foundBy: synonym ?? name, value: name, concept, uuid, name }
}

/** The answers with the term in one of their names. */
export const matchingAnswers = (answers: readonly Concept[], term: string): ConceptAnswerItem[] =>
  answers
    .filter(answer => holds(answer.name, term) || synonymWith(answer, term))
    .map(answer => answerItem(answer, term))
