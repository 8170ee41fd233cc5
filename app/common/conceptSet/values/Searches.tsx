import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { Concept } from '../../domain/conceptMapper'
import { NotShown } from '../../page/load/Loaded'
import { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { DomainServices } from '../../strategies/domainServices'
import { TagList } from '../../ui/SearchList'
import { ConceptAutocomplete } from '../../uiHelper/autocomplete/ConceptAutocomplete'
import { matchingAnswers } from '../../uiHelper/autocomplete/conceptAnswers'
import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import { mapped } from '../tree/nodeState'
import { isDetails } from '../tree/treeNode'
import { answerName, isAnswer, nameOrValue } from '../tree/values'
import { holderOf, type ValueProps } from './valueProps'

const SHORTEST_SEARCH = 2

/** One answer, found by typing. With free text allowed, what was typed may stay. */
export const AnswerSearch = observer(function AnswerSearch({ node, className, handleUpdate, handleTyped }: ValueProps) {
  const isStrict = node.isChosen()
  return (
    <ConceptAutocomplete
      className={className}
      disabled={node.disabled}
      strictSelect={isStrict}
      defaultConcept={isDetails(node) && !isStrict ? node.getCodedConcept() : holderOf(node).concept}
      answersConceptName={node.conceptUIConfig.answersConceptName}
      value={String(nameOrValue(node.value) ?? '')}
      isChosen={isAnswer(holderOf(node).value)}
      onChange={value => {
        // A text takes the name of an answer, and nothing else of it.
        const isText = !isDetails(node) && node.concept.dataType === 'Text'
        node.value = isText ? nameOrValue(value) : value
        if (typeof value === 'string') handleTyped()
        else handleUpdate()
      }}
    />
  )
})

function useCandidates(node: MultiSelectObservation): Load<readonly Concept[]> {
  const { conceptSetService } = useServices<DomainServices>()
  const ask = async () => {
    const { answersConceptName: name } = node.conceptUIConfig
    if (!name) return node.getPossibleAnswers()
    const [question] = (await conceptSetService.getConcept({ name, v: 'zanvik' })).data.results
    return (question && mapped(question).answers?.map(mapped)) ?? []
  }
  const [candidates] = useState(() => new Load(ask, () => false))
  useEffect(() => void candidates.run(), [candidates])
  return candidates
}

/** Several answers, each found by typing. The rules don't hear of them. */
export const TagSearch = observer(function TagSearch({ node, className }: ValueProps<MultiSelectObservation>) {
  const translate = useTranslate()
  // The field may have been put away before the list was there.
  const [term, setTerm] = useState(() => node.awaited.get())
  const candidates = useCandidates(node)
  const { state, value: answers = [] } = candidates
  const awaited = state === 'loading' ? term.trim() : ''
  useEffect(() => node.awaited.set(awaited), [node, awaited])
  const chosen = node.getChosenAnswers()
  const toggle = (names: readonly string[]) => {
    for (const answer of chosen) if (!names.includes(answerName(answer))) node.toggleSelection(answer)
    for (const answer of answers) if (names.includes(answer.name) && !node.hasValueOf(answer)) node.selectAnswer(answer)
  }
  return (
    <>
      <TagList
        className={className}
        disabled={node.disabled}
        minimumLength={SHORTEST_SEARCH}
        nothingFound={state === 'shown' ? translate('AUTOCOMPLETE_NOTHING_FOUND_KEY') : undefined}
        removeLabel={label => translate('OBS_REMOVE_KEY', { label })}
        firstText={term}
        onSearch={setTerm}
        isAwaited={state === 'loading'}
        options={matchingAnswers(answers, term)}
        values={chosen.map(answerName).map(name => ({ value: name, label: name }))}
        onChange={tags => toggle(tags.map(({ value }) => value))}
      />
      {state !== 'shown' && state !== 'loading' && (
        <NotShown state={state} needsServer="OBS_ANSWERS_NEED_SERVER_KEY" onRetry={() => candidates.run()} />
      )}
    </>
  )
})
