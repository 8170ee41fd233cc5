export interface Match {
  readonly conceptName: string
  readonly conceptUuid: string
  /** The name or synonym that holds the typed text. */
  readonly matchedName?: string | null
}

interface Answer {
  readonly name: string
  readonly uuid: string
}

export interface DiagnosisSuggestion {
  readonly value: string
  readonly foundBy: string
  readonly concept: Answer
  /** What the row gets: the concept, under the name by which it was found. */
  readonly lookup: Answer
}

export function suggestionOf({ conceptName, conceptUuid: uuid, matchedName }: Match): DiagnosisSuggestion {
  const name = matchedName || conceptName
  const value = name === conceptName ? name : `${name}=>${conceptName}`
  return { value, foundBy: name, concept: { name: conceptName, uuid }, lookup: { name, uuid } }
}
