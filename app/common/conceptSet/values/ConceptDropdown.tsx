import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { NotShown } from '../../page/load/Loaded'
import { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Select } from '../../ui/inputs'
import type { ConceptSetServices } from '../conceptSetServices'
import { type AnswerValue, answerLabel, isAnswer, isSameAnswer } from '../tree/values'
import { holderOf, type ValueProps } from './valueProps'

/** A saved answer that is not on offer is shown and kept until it is changed, also when no list comes. */
export const ConceptDropdown = observer(function ConceptDropdown({ node, className, handleUpdate }: ValueProps) {
  const translate = useTranslate()
  const { conceptService } = useServices<ConceptSetServices>()
  const { concept, value } = holderOf(node)
  const { answersConceptName } = node.conceptUIConfig
  const ask = () =>
    answersConceptName
      ? conceptService.getAnswersForConceptName({ answersConceptName })
      : conceptService.getAnswers(concept)
  const [answers] = useState(() => new Load<readonly AnswerValue[]>(ask, () => false))
  useEffect(() => void answers.run(), [answers])
  const offered = answers.value ?? []
  const chosen = offered.find(answer => isSameAnswer(value, answer)) ?? (isAnswer(value) ? value : undefined)
  const shown = !chosen || offered.includes(chosen) ? offered : [chosen, ...offered]
  return (
    <>
      <Select
        className={className}
        disabled={node.disabled}
        empty={translate('Choose Answer')}
        options={shown.map(answer => ({ value: answer, label: answerLabel(answer) }))}
        value={chosen}
        onChange={answer => {
          node.value = answer
          handleUpdate()
        }}
      />
      {answers.state !== 'shown' && answers.state !== 'loading' && (
        <NotShown state={answers.state} needsServer="OBS_ANSWERS_NEED_SERVER_KEY" onRetry={() => answers.run()} />
      )}
    </>
  )
})
