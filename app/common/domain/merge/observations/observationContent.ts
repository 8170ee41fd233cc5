import type { ObservationRecord } from '../../../records/encounter'
import { recordNames } from '../../../util/constants/constants'
import { DateUtil } from '../../../util/dates/dateUtil'
import { withoutBlanks } from '../../../util/text/text'

export type Observations = readonly ObservationRecord[]

export const standing = (observations: Observations = []) => observations.filter(({ voided }) => !voided)

/** The members of a voided group are voided with it. */
export const membersOf = ({ groupMembers = [], voided }: ObservationRecord): Observations =>
  voided ? groupMembers.map(member => ({ ...member, voided })) : groupMembers

/** The observations at any depth. */
export const everyObservation = (observations: Observations = []): ObservationRecord[] =>
  observations.flatMap(each => [each, ...everyObservation(membersOf(each))])

/** The same at any depth, without what is voided. */
export const withoutVoided = (observations: Observations = []): ObservationRecord[] =>
  standing(observations).map(each =>
    each.groupMembers?.length ? { ...each, groupMembers: withoutVoided(each.groupMembers) } : each,
  )

/** A value and its marks, such as "abnormal", hold only together. */
export const isOneField = ({ concept }: ObservationRecord) =>
  concept.conceptClass === recordNames.conceptDetailsClassName

/** 0 and false say something; blanks and line breaks alone don't, and some servers refuse every post that has them. */
export const holdsValue = (value: unknown): boolean => (withoutBlanks(value) ?? '') !== ''

/** Neither value nor members: the server refuses every post with such an observation, unless it is voided. */
export const holdsNothing = ({ groupMembers, value }: ObservationRecord): boolean =>
  !holdsValue(value) && standing(groupMembers).length === 0

/**
 * What can be posted of these. A group whose members are all taken back goes with them. Of what has neither value nor members
 * nothing is said: it may be the server that has left them out.
 */
export const withoutHusks = (observations: Observations): ObservationRecord[] =>
  observations.flatMap(each => {
    if (each.voided) return each
    if (!each.groupMembers?.length) return holdsNothing(each) ? [] : each
    const whole = { ...each, groupMembers: withoutHusks(each.groupMembers) }
    if (!holdsNothing(whole)) return whole
    return whole.groupMembers.length ? { ...whole, voided: true } : []
  })

/** An answer by its concept. */
export const plainValue = (value: unknown) =>
  value && typeof value === 'object' && 'uuid' in value ? value.uuid : (value ?? '')

/** A value in a form that is the same as posted and as answered: an answer by its concept, a date by its moment. */
function valueText(value: unknown): string {
  const plain = plainValue(value)
  const text = (typeof plain === 'object' ? JSON.stringify(plain) : String(plain)).trim()
  if (text && Number.isFinite(Number(text))) return String(Number(text))
  return String((/^\d{4}-\d\d-\d\d[\dTZ :.+-]*$/.test(text) && DateUtil.parse(text)?.getTime()) || text)
}

/** The question that an observation answers. */
export const placeOf = ({ concept, formFieldPath, orderUuid }: ObservationRecord) =>
  JSON.stringify([concept.uuid, formFieldPath || null, orderUuid || null])

/** Everything that an observation records, one text for each value with the way to it. */
export function valuesOf(observation: ObservationRecord): string[] {
  const { comment, value, voided, groupMembers = [] } = observation
  // Newer servers rate each number themselves.
  const isNumber = !groupMembers.length && String(value ?? '').trim() !== '' && Number.isFinite(Number(value))
  const interpretation = isNumber ? null : observation.interpretation
  const place = placeOf(observation)
  const members = (voided ? groupMembers : standing(groupMembers)).flatMap(valuesOf).map(member => place + member)
  const own = JSON.stringify([groupMembers.length ? '' : valueText(value), comment || null, interpretation || null])
  return members.length && !comment && !interpretation ? members : [...members, place + own]
}

export const contentOf = (observation: ObservationRecord): string => valuesOf(observation).sort().join()
