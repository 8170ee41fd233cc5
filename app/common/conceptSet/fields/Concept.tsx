/*
 * Draws a tree of observations by recursion. `Concept` chooses a component by the kind of node,
 * and for a group `Members` calls `Concept` again for each member that is to be drawn. The choice
 * about the abnormal button travels down with the props until a node's own setting replaces it.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useContext } from 'react'
import { drawnMembersOf, isFile, isPlain, isTable } from '../tree/treeNode'
import { ConceptField } from './ConceptField'
import { ComputedValue, ConceptGroup } from './ConceptGroup'
import { ConceptTable } from './ConceptTable'
import { LaterContext, type Placed } from './formView'
import { keyOf } from './keyOf'

type MembersProps = Pick<Placed, 'parent' | 'hideAbnormalButton'>

const Members = observer(function Members({ parent, hideAbnormalButton }: MembersProps) {
  const later = useContext(LaterContext)
  // Members held back by the context are dropped before neighbours are compared, so the copy flags
  // below refer to what is really drawn.
  const members = drawnMembersOf(parent).filter(member => !later?.has(member))
  // Copies are recognised by standing next to each other with the same concept. For the concepts
  // A, A, B the second is a clone, and the second and third are last copies.
  return members.map((member, index) => (
    <Concept
      key={keyOf(member)}
      observation={member}
      parent={parent}
      showTitle
      hideAbnormalButton={hideAbnormalButton}
      isClone={members[index - 1]?.concept.uuid === member.concept.uuid}
      isLastCopy={members[index + 1]?.concept.uuid !== member.concept.uuid}
    />
  ))
})

/** Draws a node and all below it. What is entered goes into the nodes. */
export const Concept = observer(function Concept(given: Placed): ReactNode {
  const { observation: node } = given
  // A node's own false also wins over the inherited value; null or undefined leaves the parent's
  // choice in force.
  const hideAbnormalButton = node.conceptUIConfig.hideAbnormalButton ?? given.hideAbnormalButton
  const placed = { ...given, hideAbnormalButton }
  // A file that was voided stays in sight, to be restored.
  if (node.hide || (node.voided && !(isPlain(node) && isFile(node) && node.value))) return null
  if (isTable(node)) return <ConceptTable {...placed} observation={node} Cell={Concept} />
  // The order matters: tables are gone by now, and whatever isn't a plain observation becomes a
  // field. The checks further down can therefore rely on a plain node, and what remains is a
  // group.
  if (!isPlain(node) || node.isFormElement()) return <ConceptField {...placed} observation={node} />
  if (node.isComputed()) return <ComputedValue {...placed} observation={node} />
  return (
    <ConceptGroup {...placed} observation={node}>
      <Members parent={node} hideAbnormalButton={hideAbnormalButton} />
    </ConceptGroup>
  )
})
