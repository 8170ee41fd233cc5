import { type ConceptSetTreeNode, isDetails, isPlain, isYesNo, liveMembersOf } from '../tree/treeNode'

export interface Validation {
  readonly allow: boolean
  readonly errorMessage: string | null
}

export const ALLOWED: Validation = { allow: true, errorMessage: null }

const OUT_OF_RANGE = 'OBS_REFUSED_OUT_OF_RANGE_KEY'
const DECIMAL = 'OBS_REFUSED_DECIMAL_KEY'
const NOT_A_NUMBER = 'OBS_REFUSED_NOT_A_NUMBER_KEY'

function validateChildNode(node: ConceptSetTreeNode): string | undefined {
  if (!isPlain(node) && !isYesNo(node)) return undefined
  if (node.erroneousValue) return OUT_OF_RANGE
  if (!isPlain(node) || !node.isNumeric()) return undefined
  if (!node.isValidNumericValue()) return NOT_A_NUMBER
  return node.isValidNumeric() ? undefined : DECIMAL
}

/** A field whose duration is wrong says so itself: its messages are about the value. */
const firstMessage = (node: ConceptSetTreeNode): string | undefined =>
  (isDetails(node) && node.problem(true) === 'duration' ? [] : liveMembersOf(node)).map(firstMessage).find(Boolean) ??
  validateChildNode(node)

/** Whether nothing at or below the node stops a save. A Concept Details node answers for its members. */
export const isSound = (node: ConceptSetTreeNode, checkRequiredFields: boolean): boolean =>
  node.isValid(checkRequiredFields) &&
  (isDetails(node) || liveMembersOf(node).every(member => isSound(member, checkRequiredFields)))

/** Stops at the first member that is wrong. Only a wrong number has a message of its own. */
export function findInvalidNodes(members: readonly ConceptSetTreeNode[], checkRequiredFields: boolean): Validation {
  for (const member of members) {
    const errorMessage = firstMessage(member) ?? null
    if (errorMessage || !isSound(member, checkRequiredFields)) return { allow: false, errorMessage }
  }
  return ALLOWED
}
