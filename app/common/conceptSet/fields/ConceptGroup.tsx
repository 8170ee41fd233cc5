/*
 * Draws a set of fields under a heading that folds, and values that can only be read.
 * `useCollapse` keeps the fold state together with the last request and the count of refusals it
 * has reacted to, so that a change in either is noticed during drawing. `ConceptGroup` applies
 * that state to its content and scrolls to the group when asked.
 */
import { untracked } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useRef, useState } from 'react'
import { FoldButton } from '../../ui/folding'
import { useScrollToObsElement } from '../../uiHelper/behaviours/scroll'
import { isSound } from '../form/validation'
import type { Observation } from '../tree/observation'
import { ReadOnlyValue } from '../values/TextValues'
import { CopyButtons } from './CopyButtons'
import { DescriptionText } from './Description'
import { FieldFrame } from './FieldFrame'
import { type Placed, useFormView } from './formView'

/** A group follows the latest of: its own heading, "collapse all", and a refusal for something inside it. */
function useCollapse(group: Observation) {
  const { form, collapseInnerSections: asked } = useFormView()
  const { refusals } = form
  // Before the first refusal nothing is at fault, so untouched groups may start closed.
  // `untracked` keeps the check from subscribing the group to every value it reads; a new count of
  // refusals is what brings it up again.
  const isAtFault = () => refusals > 0 && untracked(() => !isSound(group, form.atLeastOneValueIsSet))
  // A new group starts closed only if that was asked for, it isn't the one to scroll to, and
  // nothing in it was refused.
  const [state, setState] = useState(() => {
    return { asked, refusals, collapse: Boolean(asked?.value) && !group.scrollToElement && !isAtFault() }
  })
  // State is set while drawing, so React draws again with it before showing anything; storing what
  // was seen ends the repetition. Requests are compared by identity, so a new object with the same
  // value counts as a new request. A refusal can open a closed group with a fault inside, but it
  // doesn't close an open one.
  if (state.asked !== asked) setState({ asked, refusals, collapse: Boolean(asked?.value) })
  else if (state.refusals !== refusals) setState({ asked, refusals, collapse: state.collapse && !isAtFault() })
  // The request and count already seen are kept, so a click on the heading holds until one of them
  // changes.
  return [state.collapse, () => setState({ ...state, collapse: !state.collapse })] as const
}

/** A set, with a heading that opens and closes it. */
export const ConceptGroup = observer(function ConceptGroup(props: Placed<Observation> & { children: ReactNode }) {
  const { observation: group, parent, showTitle, isClone, children } = props
  const element = useRef<HTMLFieldSetElement>(null)
  const [collapse, toggleSection] = useCollapse(group)
  useScrollToObsElement(element, group)
  const { description } = group.concept
  // A closed group is hidden and not removed, so the fields inside keep their state. Without a
  // title there is no heading to open it with, so then it is shown regardless of the fold state.
  const content = (
    <div className="fields" hidden={showTitle && collapse}>
      {description && (
        <div className="wide soft">
          <DescriptionText text={description} />
        </div>
      )}
      {children}
    </div>
  )
  if (!showTitle) return content
  return (
    <fieldset ref={element} tabIndex={-1} className="concept-group wide" aria-label={group.label}>
      <header>
        <FoldButton isOpen={!collapse} onToggle={toggleSection}>
          {group.label}
        </FoldButton>
        <CopyButtons
          node={group}
          parent={parent}
          isClone={isClone}
          showAddMoreButton={group !== parent && group.canAddMore()}
        />
      </header>
      {content}
    </fieldset>
  )
})

/** What the server works out can only be read. */
export function ComputedValue({ observation: node, showTitle }: Placed<Observation>) {
  return (
    <FieldFrame node={node} concept={node.concept} showTitle={showTitle}>
      <ReadOnlyValue node={node} />
    </FieldFrame>
  )
}
