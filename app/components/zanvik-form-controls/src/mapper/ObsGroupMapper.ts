import type { FormObservation } from '../contracts'
import { getUpdatedFormFieldPath, isAnyAncestorOrControlHasAddMore } from '../helpers/formNamespace'
import { createObsFromControl, type Obs } from '../helpers/Obs'
import type { Mapper } from './Mapper'

/** Members that were saved before paths followed the group that they belong to. */
function withNestedPaths(group: Obs): Obs {
  const nested = (path: string) =>
    path.startsWith(`${group.formFieldPath}/`) ? path : getUpdatedFormFieldPath(path, group.formFieldPath)
  return {
    ...group,
    groupMembers: group.groupMembers?.map(member =>
      withNestedPaths({ ...member, formFieldPath: nested(member.formFieldPath) }),
    ),
  }
}

const voidedWhole = (member: Obs): Obs => ({
  ...member,
  voided: true,
  groupMembers: member.groupMembers?.map(voidedWhole),
})

/** Saved members that no control of the form shows. They are saved again as they are, and keep their group. */
const unlisted = ({ groupMembers = [] }: Obs, listed: readonly FormObservation[]): Obs[] =>
  groupMembers.filter(({ uuid, voided }) => uuid && !voided && !listed.some(member => member.uuid === uuid))

/** One observation that holds those of its members, and is voided when all of them are. */
export const ObsGroupMapper: Mapper<Obs> = {
  getInitialObject(place, control) {
    const groups = createObsFromControl(place, control)
    return isAnyAncestorOrControlHasAddMore(control, place.parentFormFieldPath) ? groups.map(withNestedPaths) : groups
  },
  getValue: () => ({}),
  getChildren: ({ groupMembers }) => groupMembers ?? [],
  getData({ formFieldPath, active, voided: isRemoved }, obs, listed) {
    const others = unlisted(obs, listed)
    const groupMembers = [...listed, ...(isRemoved ? others.map(voidedWhole) : others)]
    if (!obs.uuid && !groupMembers.length) return []
    const voided = !active || groupMembers.every(member => member.voided)
    return [{ ...obs, formFieldPath, groupMembers, voided, inactive: !active }]
  },
}
