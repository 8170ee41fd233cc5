import type { MultiSelectObservation } from '../tree/multiSelectObservation'
import { type ConceptSetTreeNode, drawnMembersOf, isDetails, isMultiSelect, isPlain, isTable } from '../tree/treeNode'

/** By concept name: a value, the `displayString` of an answer, or a list of those for a multi-select field. */
export type Defaults = Readonly<Record<string, unknown>>

const answerShownAs = ({ concept }: ConceptSetTreeNode, text: unknown) =>
  concept.answers?.find(({ displayString }) => displayString === text)

function selectDefaults(field: MultiSelectObservation, texts: unknown): void {
  if (field.hasValue()) return
  for (const text of [texts].flat()) {
    const answer = answerShownAs(field, text)
    if (answer) field.selectAnswer(answer)
  }
}

function setDefault(node: ConceptSetTreeNode, given: unknown): void {
  if (isMultiSelect(node)) selectDefaults(node, given)
  else if (!isTable(node) && (node.value ?? null) === null) {
    const value = isPlain(node) && node.concept.dataType === 'Coded' ? answerShownAs(node, given) : given
    if (value !== undefined) node.value = value
  }
}

/** Fills the fields below a node that have no value. */
export function setDefaultsForGroupMembers(group: ConceptSetTreeNode, defaults: Defaults): void {
  const members = isTable(group) ? group.rows.map(row => row.obsGroup) : drawnMembersOf(group)
  for (const member of members) {
    const wasEmpty = isDetails(member) && !member.atLeastOneValueSet()
    if (Object.hasOwn(defaults, member.concept.name)) setDefault(member, defaults[member.concept.name])
    setDefaultsForGroupMembers(member, defaults)
    // The marks beside a value follow a default as they follow what is typed.
    if (wasEmpty && member.atLeastOneValueSet()) member.onValueChanged()
  }
}
