import { useState } from 'react'
import type { Concept } from '../../domain/conceptMapper'
import { useServices } from '../../page/screen'
import { classNames } from '../../ui/classNames'
import { Autocomplete, type InputAttributes } from './Autocomplete'
import { answerItem, type ConceptAnswerItem, matchingAnswers } from './conceptAnswers'

interface Services {
  readonly conceptService: {
    getAnswers(concept: Pick<Concept, 'answers'>): Promise<readonly Concept[]>
    getAnswersForConceptName(request: { term: string; answersConceptName?: string }): Promise<readonly Concept[]>
  }
}

interface ConceptAutocompleteProps extends InputAttributes {
  /** The typed text, or the name of the chosen answer. */
  value: string
  onChange: (value: string | ConceptAnswerItem) => void
  /** Its own answers are searched, on the device. */
  defaultConcept?: Pick<Concept, 'answers'>
  /** The server searches the answers of this question instead. */
  answersConceptName?: string
  illegalValue?: boolean
  blurOnSelect?: boolean
  /** Text that was typed but not chosen is marked once the field is left. */
  strictSelect?: boolean
}

/** A text with suggestions among the answers of a question. */
export function ConceptAutocomplete(props: ConceptAutocompleteProps) {
  const { value, onChange, defaultConcept, answersConceptName, illegalValue, className, onBlur, ...attributes } = props
  const { conceptService } = useServices<Services>()
  const [typed, setTyped] = useState<{ readonly text: string; readonly isLeft?: boolean }>()
  const isUnchosen = attributes.strictSelect && typed?.isLeft && typed.text === value && value.trim() !== ''
  const ownAnswers = answersConceptName ? undefined : defaultConcept
  const search = async (term: string) => {
    if (ownAnswers) return matchingAnswers(await conceptService.getAnswers(ownAnswers), term)
    const answers = await conceptService.getAnswersForConceptName({ term, answersConceptName })
    return answers.map(answer => answerItem(answer, term))
  }
  return (
    <Autocomplete
      {...attributes}
      className={classNames(className, (illegalValue || isUnchosen) && 'illegalValue')}
      text={value}
      onText={text => {
        setTyped({ text })
        onChange(text)
      }}
      search={search}
      asksServer={!ownAnswers}
      onChoose={item => {
        setTyped(undefined)
        onChange(item)
      }}
      onBlur={event => {
        setTyped(now => now && { ...now, isLeft: true })
        onBlur?.(event)
      }}
    />
  )
}
