import type { ConfigFaults } from '../../page/configFaults'
import { placeOf } from '../../util/settingPlaces'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import { answerCalled, canHold, defaultValueOf } from '../tree/nodeState'
import {
  type ConceptSetTreeNode,
  drawnMembersOf,
  isDetails,
  isMultiSelect,
  isSavedNode,
  isTable,
  nodesBelow,
  type SavedNode,
} from '../tree/treeNode'

/** By concept name: a value, the name of an answer, or a list of those for a multi-select field. */
type Defaults = Readonly<Record<string, unknown>>

/** Hears of a default that a field can't begin with. */
type Refuse = (node: ConceptSetTreeNode, given: unknown) => void

function setDefault(node: ConceptSetTreeNode, given: unknown, refuse: Refuse): void {
  if (isMultiSelect(node)) {
    if (node.hasValue()) return
    for (const text of [given].flat()) {
      const answer = answerCalled(node.concept, text)
      if (answer) node.selectAnswer(answer)
      else refuse(node, text)
    }
  } else if (!isTable(node) && (node.value ?? null) === null) {
    const { valueConcept } = node
    const value = valueConcept.dataType === 'Coded' ? answerCalled(valueConcept, given) : given
    if (canHold(valueConcept, value)) node.value = value
    else refuse(node, given)
  }
}

/** Fills the fields below a node that have no value. */
function fill(group: ConceptSetTreeNode, defaults: Defaults, refuse: Refuse): void {
  const members = isTable(group) ? group.rows.map(row => row.obsGroup) : drawnMembersOf(group)
  for (const member of members) {
    const wasEmpty = isDetails(member) && !member.atLeastOneValueSet()
    const { name } = member.concept
    if (Object.hasOwn(defaults, name)) setDefault(member, defaults[name], refuse)
    fill(member, defaults, refuse)
    // The marks beside a value follow a default as they follow what is typed.
    if (wasEmpty && member.atLeastOneValueSet()) member.onValueChanged()
  }
}

/** A node takes its own `defaultValue` when it is made, unless it can't hold that. */
const isLeftOut = (node: SavedNode) =>
  (node.conceptUIConfig.defaultValue ?? '') !== '' &&
  !(isDetails(node) && node.getControlType() === 'freeTextAutocomplete') &&
  defaultValueOf(node.conceptUIConfig, node.valueConcept) === undefined

/** Gives a new form the values that its configuration names, and tells of those that its fields can't hold. */
export function setDefaults(root: SavedNode, { defaults }: ConceptSetUi, faults: ConfigFaults): void {
  const tell = ({ concept }: ConceptSetTreeNode, given: unknown, place: string) =>
    faults.tell(`"${concept.name}" can't begin with ${JSON.stringify(given)}`, place)
  for (const node of [root, ...nodesBelow(root)].filter(isSavedNode).filter(isLeftOut))
    tell(node, node.conceptUIConfig.defaultValue, `${placeOf(node.conceptUIConfig)}.defaultValue`)
  if (defaults) fill(root, defaults, (node, given) => tell(node, given, `${placeOf(defaults)}.${node.concept.name}`))
}
