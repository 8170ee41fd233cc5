/** What a rule sees of a form, and which fields its answer reaches. */
import {
  type ConceptSetTreeNode,
  isDetails,
  isMultiSelect,
  isOneOfSeveral,
  isRemoved,
  isTable,
  membersOf,
} from '../tree/treeNode'
import { answerName, nameOrValue, savedValue } from '../tree/values'

export type Scope = readonly ConceptSetTreeNode[]

/** A value with companions is one field. Rules may call it by the name of its group or, as in their values, by its own. */
export const ruleNamesOf = (node: ConceptSetTreeNode): string[] =>
  isDetails(node) ? [node.concept.name, node.primaryObs.concept.name] : [node.concept.name]

/** The answers of a multi-select field are seen and reached through that field. */
export const fieldsOf = (node: ConceptSetTreeNode) =>
  membersOf(node).filter(member => !isRemoved(member) && !(member.hidden && isOneOfSeveral(member)))

const flatten = (nodes: Scope): Scope => [...nodes, ...nodes.flatMap(node => flatten(fieldsOf(node)))]

/** The node, its members, and then what is below each of them: siblings stand together. */
export const scopeOf = (node: ConceptSetTreeNode): Scope => flatten([node])

function ruleValue(node: ConceptSetTreeNode): unknown {
  if (isTable(node) || node.voided) return undefined
  if (isMultiSelect(node)) return node.getChosenAnswers().map(answerName)
  return isDetails(node) ? ruleValue(node.primaryObs) : savedValue(nameOrValue(node.value), node.concept)
}

/** By concept name. Of several fields of a name the last counts; of several multi-select fields, the first. */
export function getFlattenedObsValues(scope: Scope): Record<string, unknown> {
  const values = new Map<string, unknown>()
  for (const node of scope)
    if (!isMultiSelect(node) || !values.has(node.concept.name)) values.set(node.concept.name, ruleValue(node))
  return Object.fromEntries(values)
}

/** The first run of neighbours of this name. A row stands for its table, wherever that and its other rows are. */
export function fieldsNamed(scope: Scope, name: string): ConceptSetTreeNode[] {
  const run: ConceptSetTreeNode[] = []
  for (const node of scope) {
    if (ruleNamesOf(node).includes(name)) run.push(node)
    else if (run.length) break
  }
  const tables = scope.filter(isTable).filter(table => table.rows.some(row => run.includes(row.obsGroup)))
  return [...new Set([...run, ...tables])]
}
