import { observer } from 'mobx-react-lite'
import { useId, useMemo } from 'react'
import { useTranslate } from '../../page/translation'
import { AnswerButtons } from '../../ui/Choices'
import { FieldContext } from '../../ui/Field'
import { useFormView } from '../fields/formView'
import { keyOf } from '../fields/keyOf'
import type { Observation } from '../tree/observation'
import { drawnMembersOf, isDetails, isMultiSelect, isTable, isYesNo } from '../tree/treeNode'
import { type AnswerValue, answerName, isAnswer } from '../tree/values'
import { type FieldNode, holderOf, type ValueProps } from './valueProps'

/** What the kinds of node that buttons can choose for have in common. */
interface Chooser {
  getPossibleAnswers(): readonly AnswerValue[]
  hasValueOf(answer: AnswerValue): boolean
  toggleSelection(answer: AnswerValue): void
}

const textOf = (answer: AnswerValue) =>
  answer.names?.find(({ conceptNameType }) => conceptNameType === 'SHORT')?.name ??
  String(answer.displayString ?? answerName(answer))

/** A saved answer that the dictionary no longer offers stays in sight for as long as it is chosen. */
function withChosen(holder: FieldNode, offered: readonly AnswerValue[]): readonly AnswerValue[] {
  if (isYesNo(holder)) return offered
  const chosen = isMultiSelect(holder) ? holder.getChosenAnswers() : [holder.value].filter(isAnswer)
  return [...offered, ...chosen.filter(({ uuid }) => !offered.some(answer => answer.uuid === uuid))]
}

export const ButtonSelect = observer(function ButtonSelect({ node, className, handleUpdate }: ValueProps<FieldNode>) {
  const translate = useTranslate()
  const holder = holderOf(node)
  const chooser: Chooser = holder
  const answers = withChosen(holder, chooser.getPossibleAnswers())
  const chosen = answers.filter(answer => chooser.hasValueOf(answer))
  return (
    <div className={className}>
      <AnswerButtons
        options={answers.map(answer => ({ value: answer, label: translate(textOf(answer)) }))}
        disabled={node.disabled}
        isChosen={answer => chosen.includes(answer)}
        press={answer => {
          chooser.toggleSelection(answer)
          if (isDetails(node)) node.onValueChanged()
          handleUpdate()
        }}
      />
    </div>
  )
})

const GridRow = observer(function GridRow(props: ValueProps<FieldNode>) {
  const labelId = useId()
  const names = useMemo(() => ({ links: {}, labelId }), [labelId])
  if (props.node.hide) return null
  return (
    <FieldContext value={names}>
      <span id={labelId}>{props.node.label}</span>
      <ButtonSelect {...props} />
    </FieldContext>
  )
})

/** A set of coded questions, with a row of answers for each. An answer runs the set's rule, then its question's. */
export const Grid = observer(function Grid({ node, handleUpdate, ...shared }: ValueProps<Observation>) {
  const { form } = useFormView()
  const updated = (member: FieldNode) => () => {
    handleUpdate()
    form.observationUpdated(member, node)
  }
  return (
    <div className="concept-grid">
      {drawnMembersOf(node).map(
        member =>
          !isTable(member) && <GridRow key={keyOf(member)} node={member} handleUpdate={updated(member)} {...shared} />,
      )}
    </div>
  )
})
