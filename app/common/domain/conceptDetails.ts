import type { ObservationRecord } from '../records/encounter'
import { recordNames } from '../util/constants/constants'
import { holdsValue, standing } from './merge/observations/observationContent'

type Members = readonly ObservationRecord[]

const { conceptDetailsClassName, durationConceptClassName, abnormalConceptClassName, unknownConceptClassName } =
  recordNames
const companions: readonly unknown[] = [durationConceptClassName, abnormalConceptClassName, unknownConceptClassName]

const ofClass = (members: Members, name: string) => members.find(({ concept }) => concept.conceptClass === name)
const ofType = (members: Members, name: string) => members.find(({ concept }) => concept.dataType === name)

/** A complaint and how long it has lasted. */
function withDuration({ concept, label, value }: ObservationRecord, duration: ObservationRecord): object {
  return {
    duration: duration.value,
    value: (value as { readonly name?: unknown } | undefined)?.name ?? value,
    concept: { ...concept, name: label ?? concept.name },
  }
}

function withRange(group: ObservationRecord, members: Members, numeric: ObservationRecord): object {
  const { concept } = numeric
  const isAbnormal = ofClass(members, abnormalConceptClassName)?.value ?? numeric.isAbnormal
  return {
    hiNormal: numeric.hiNormal ?? concept.hiNormal,
    lowNormal: numeric.lowNormal ?? concept.lowNormal,
    isAbnormal,
    abnormal: isAbnormal,
    units: numeric.units ?? concept.units,
    value: numeric.value ?? group.value,
    type: concept.dataType,
    concept: { ...group.concept, name: concept.name, units: concept.units },
  }
}

/** The member that answers. The others only say more about it. */
export function answerOf({ groupMembers }: ObservationRecord): ObservationRecord | undefined {
  const answers = standing(groupMembers ?? []).filter(
    ({ concept, value }) => !companions.includes(concept.conceptClass) && holdsValue(value),
  )
  return ofType(answers, 'Coded') ?? answers[0]
}

function fold(group: ObservationRecord): void {
  const members = standing(group.groupMembers ?? [])
  const duration = ofClass(members, durationConceptClassName)
  const numeric = ofType(members, 'Numeric')
  const answering = answerOf(group)
  // A correction replaces the member that answers, or takes it away for the mark that nobody knows. What the group was
  // first saved with may still stand beside it.
  const unknown = !answering && ofClass(members, unknownConceptClassName)?.value === true
  if (answering || unknown) Object.assign(group, { value: answering?.value, unknown })
  if (duration) Object.assign(group, withDuration(group, duration))
  else if (numeric) Object.assign(group, withRange(group, members, numeric))
  Object.assign(group, { groupMembers: [] })
}

/**
 * Turns every group below the observation that holds one answer with its companions (a range, a mark, a duration) into
 * that answer.
 * Changes the given observation, which must be the caller's own copy.
 */
export function foldConceptDetails(observation: ObservationRecord): void {
  for (const member of observation.groupMembers ?? []) {
    if (member.concept.conceptClass === conceptDetailsClassName) fold(member)
    else foldConceptDetails(member)
  }
}
