import { recordNames } from '../../util/constants/constants'

/** What is read of a member of a Concept Details group, be it a node or a record. */
interface DetailsMember {
  readonly concept: { readonly conceptClass?: unknown; readonly [field: string]: unknown }
  readonly uuid?: string
  readonly voided?: boolean
  readonly value?: unknown
}

const { abnormalConceptClassName, unknownConceptClassName, durationConceptClassName } = recordNames
const COMPANIONS: readonly unknown[] = [abnormalConceptClassName, unknownConceptClassName, durationConceptClassName]

export const classOf = ({ concept: { conceptClass } }: DetailsMember): unknown =>
  (conceptClass as { readonly name?: string } | null | undefined)?.name ?? conceptClass

export const memberOfClass = <T extends DetailsMember>(members: readonly T[], name: string) =>
  members.find(member => classOf(member) === name)

const isSaved = (member: DetailsMember | undefined) => Boolean(member?.uuid) && !member?.voided

/** The member that holds the value itself. Of two that could, the one that was saved, or else the one in use. */
export function primaryMember<T extends DetailsMember>(members: readonly T[]): T | undefined {
  const [first = members[0], second] = members.filter(member => !COMPANIONS.includes(classOf(member)))
  if (isSaved(second)) return second
  if (isSaved(first)) return first
  return second && !second.voided && (second.value || second.value === '') ? second : first
}
