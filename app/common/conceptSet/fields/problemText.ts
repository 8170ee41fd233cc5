import type { Concept } from '../../domain/conceptMapper'
import { messageKey } from '../../page/messages/messages'
import type { Translation } from '../../page/translation'
import { type ConceptSetTreeNode, isDetails, isTable, liveMembersOf, type Problem } from '../tree/treeNode'

const SENTENCES = {
  notANumber: 'OBS_NOT_A_NUMBER_KEY',
  notAWholeNumber: 'OBS_NOT_A_WHOLE_NUMBER_KEY',
  decimal: 'OBS_WHOLE_NUMBER_KEY',
  required: 'OBS_REQUIRED_KEY',
  date: 'OBS_INCOMPLETE_DATE_KEY',
  dateTime: 'OBS_INCOMPLETE_DATE_TIME_KEY',
  future: 'OBS_FUTURE_DATE_KEY',
  unchosen: 'OBS_CHOOSE_FROM_LIST_KEY',
  unaccepted: 'OBS_ACCEPT_TEXT_KEY',
  awaited: 'FORM_LIST_AWAITED',
  duration: 'OBS_DURATION_NEEDED_KEY',
  noteAlone: 'OBS_NOTE_ALONE_KEY',
} satisfies Record<Exclude<Problem, 'rule' | 'member' | 'range'>, string>

type Translate = Translation['translate']

const rangeText = (translate: Translate, { lowAbsolute, hiAbsolute: high }: Concept) =>
  translate(high ? 'OBS_BETWEEN_KEY' : 'OBS_AT_LEAST_KEY', { low: lowAbsolute || 0, high })

/** What is wrong with a field, in words. A rule's error is told also where it stops no save. */
export function problemText(
  translate: Translate,
  node: ConceptSetTreeNode,
  checkRequiredFields: boolean,
): string | undefined {
  const problem = isTable(node) ? undefined : node.problem(checkRequiredFields)
  if (!problem || problem === 'rule') return node.error && translate(messageKey(node.error))
  if (problem === 'range') return rangeText(translate, isDetails(node) ? node.primaryObs.concept : node.concept)
  if (problem !== 'member') return translate(SENTENCES[problem])
  const member = liveMembersOf(node).find(each => !each.isValid(checkRequiredFields))
  return member && `${member.label}: ${problemText(translate, member, checkRequiredFields)}`
}
