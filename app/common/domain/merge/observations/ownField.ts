import type { ObservationFate, ObservationRecord } from '../../../records/encounter'
import { generateUuid } from '../../../util/uuid'
import { contentOf, type Observations, placeOf, standing } from './observationContent'

interface Known {
  /** The fields that stand in the encounter: each a group of a value and its marks. */
  readonly fields: Observations
  readonly fates: Record<string, ObservationFate>
  presentUuid(uuid: string): string
}

/**
 * A value and its marks hold only together, but the server replaces them one by one. So two people who correct a field
 * at once would mix their entries in it. Answers the field that a save means: what somebody else has corrected is theirs,
 * and the own correction stands in a group beside it. Nothing, when the save only carries the earlier value along or
 * clears it.
 */
export function ownField(field: ObservationRecord, { fates, fields, presentUuid }: Known) {
  const group = fields.find(({ uuid }) => uuid === presentUuid(field.uuid ?? ''))
  if (!group) return field
  const members = (field.groupMembers ?? []).map(each => ({ ...each, uuid: presentUuid(each.uuid ?? '') }))
  const itselfIn = ({ groupMembers }: ObservationRecord, { uuid }: ObservationRecord) =>
    standing(groupMembers).find(each => each.uuid === uuid)
  const inItsPlace = ({ groupMembers }: ObservationRecord, member: ObservationRecord) =>
    standing(groupMembers).find(each => placeOf(each) === placeOf(member))

  const own = fields.find(each => each !== group && members.some(member => itselfIn(each, member)))
  if (own) {
    const groupMembers = members.map(each => ({ ...each, uuid: inItsPlace(own, each)?.uuid ?? generateUuid() }))
    return { ...field, uuid: own.uuid, groupMembers }
  }
  const isCorrected = (member: ObservationRecord) => !itselfIn(group, member) && inItsPlace(group, member)
  if (!members.some(isCorrected)) return field
  const isCarried = (member: ObservationRecord) => {
    const now = itselfIn(group, member)
    return contentOf(member) === (now ? contentOf(now) : fates[member.uuid ?? '']?.content)
  }
  if (field.voided || members.every(isCarried)) return undefined
  const groupMembers = standing(members).map(each => {
    const successor = generateUuid()
    if (each.uuid) fates[each.uuid] = { successor }
    return { ...each, uuid: successor }
  })
  return { ...field, uuid: generateUuid(), groupMembers }
}
