/*
 * Puts together one field from its node: the control for its kind, then the buttons, duration,
 * notes and copy buttons that apply to it. The problem and the abnormal state are worked out
 * first, as they decide how the control and the frame look. Changes from the control, the details
 * buttons and the duration go through the handlers of `useUpdates`.
 */
import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { isDetails, isFile, isMultiSelect } from '../tree/treeNode'
import { controlOf } from '../values/controls'
import { DurationValue } from '../values/DurationValue'
import { type FieldNode, holderOf } from '../values/valueProps'
import { CopyButtons } from './CopyButtons'
import { DetailsButtons } from './DetailsButtons'
import { FieldFrame } from './FieldFrame'
import { type Placed, useFormView } from './formView'
import { Notes, NotesButton } from './Notes'
import { problemText } from './problemText'
import { useUpdates } from './useUpdates'

/** One field: its control, and the buttons that belong to it. */
export const ConceptField = observer(function ConceptField(props: Placed<FieldNode>) {
  const { observation: node, parent, showTitle, hideAbnormalButton, isClone, isLastCopy } = props
  const { form } = useFormView()
  const translate = useTranslate()
  const { concept } = holderOf(node)
  const details = isDetails(node) ? node : undefined
  const error = problemText(translate, node, form.atLeastOneValueIsSet)
  // Only nodes with details can tell which part is at fault; for others this stays undefined, and
  // an error then marks the main control.
  const problem = error ? details?.problem(form.atLeastOneValueIsSet) : undefined
  const abnormal = details?.abnormalObs?.value === true
  // A problem of the duration alone is shown at the duration's own control. The main control stays
  // unmarked, though the frame still receives the error text.
  const isIllegal = Boolean(error) && problem !== 'duration'
  // An error takes precedence over the abnormal look of the control, so the two classes are not
  // set together.
  const className = classNames(
    isIllegal && 'illegalValue',
    abnormal && !error && 'is-abnormal',
    node.isComputedAndEditable() && 'computed-field',
  )
  const { updates, row } = useUpdates(node, parent)
  const { handleUpdate } = updates
  const { Control, group, wide } = controlOf(node)
  // The node that notes belong to, if it can have them: a multiple choice has none, a file only
  // once it has a value, and others when they allow a comment. Both the button and the open notes
  // below depend on it.
  const noted = !isMultiSelect(node) && (isFile(node) ? node.value : node.canHaveComment()) ? node : undefined
  // Among copies of a concept only the last offers another one. An earlier clone can still get the
  // copy buttons, because `isClone` is enough to show them.
  const showAddMoreButton = isLastCopy && !isMultiSelect(node) && node.canAddMore()
  return (
    <FieldFrame
      {...{ node, concept, showTitle, error, abnormal, group, row }}
      required={node.conceptUIConfig.required === true}
      wide={wide || Boolean(details?.durationObs)}
      below={noted?.showComment && <Notes node={noted} />}
    >
      <div className="concept-value">
        <Control node={node} className={className} isIllegal={isIllegal} {...updates} />
      </div>
      {details && <DetailsButtons node={details} hideAbnormalButton={hideAbnormalButton} handleUpdate={handleUpdate} />}
      {details?.durationObs && <DurationValue node={details} isIllegal={problem === 'duration'} {...updates} />}
      {noted && <NotesButton node={noted} onBlur={details || isFile(noted) ? undefined : handleUpdate} />}
      {!isMultiSelect(node) && (isClone || showAddMoreButton) && (
        <CopyButtons {...{ node, parent, isClone, showAddMoreButton }} />
      )}
    </FieldFrame>
  )
})
