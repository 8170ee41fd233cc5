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

/** One observation that holds those of its members, and is voided when all of them are. */
export const ObsGroupMapper: Mapper<Obs> = {
  getInitialObject(place, control) {
    const groups = createObsFromControl(place, control)
    return isAnyAncestorOrControlHasAddMore(control, place.parentFormFieldPath) ? groups.map(withNestedPaths) : groups
  },
  getValue: () => ({}),
  getChildren: ({ groupMembers }) => groupMembers ?? [],
  getData(record, obs, groupMembers) {
    if (!obs.uuid && !groupMembers.length) return []
    const voided = !record.active || groupMembers.every(member => member.voided)
    return [{ ...obs, formFieldPath: record.formFieldPath, groupMembers, voided, inactive: !record.active }]
  },
}
