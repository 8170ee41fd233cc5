import type { ObservationFate, ObservationRecord } from '../../records/encounter'
import { generateUuid } from '../../util/uuid'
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
  const members = (field.groupMembers ?? []).map(each => ({ ...each, uuid: presentUuid(each.uuid ?? '') }))
  const same = (one: ObservationRecord | undefined, { uuid }: ObservationRecord) =>
    standing(one?.groupMembers).find(each => each.uuid === uuid)
  if (!group || members.every(member => same(group, member))) return field
  const atPlace = (one: ObservationRecord, member: ObservationRecord) =>
    standing(one.groupMembers).find(each => placeOf(each) === placeOf(member))

  const beside = fields.find(each => each !== group && members.some(member => same(each, member)))
  if (beside) {
    const groupMembers = members.map(each => ({ ...each, uuid: atPlace(beside, each)?.uuid ?? generateUuid() }))
    return { ...field, uuid: beside.uuid, groupMembers }
  }
  if (members.every(member => same(group, member) || !atPlace(group, member))) return field
  const isCarried = (member: ObservationRecord) => {
    const now = same(group, member)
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
