import type { NamedRecord } from '../../../../app/common/records/common'
import type { ObservationRecord } from '../../../../app/common/records/encounter'
import { conceptByUuid, conceptNamed } from '../dictionary'

type Named = { readonly name: string }
type Names = readonly { readonly name: string; readonly conceptNameType: string | null }[]

/** The concept as it stands in an encounter: fewer fields, and plain names for its class and kind. */
export function conceptInEncounter(uuid: string) {
  const concept = conceptByUuid(uuid)
  if (!concept) return undefined
  const { units, hiNormal = null, lowNormal = null, set } = concept
  const shortName = (concept.names as Names).find(({ conceptNameType }) => conceptNameType === 'SHORT')?.name ?? null
  const dataType = (concept.datatype as Named).name
  return {
    uuid,
    name: concept.name.name,
    shortName,
    dataType,
    conceptClass: (concept.conceptClass as Named).name,
    ...(units ? { units } : {}),
    hiNormal,
    lowNormal,
    set,
  }
}

/** A coded value, sent as the concept or as its identifier, becomes the concept. */
export function valueInEncounter(value: unknown): unknown {
  const uuid = typeof value === 'string' ? value : (value as { uuid?: string } | null)?.uuid
  return (uuid && conceptInEncounter(uuid)) || value
}

export interface Circumstances {
  readonly encounterUuid: string
  readonly encounterDateTime: string
  readonly providers: readonly NamedRecord[]
  readonly creatorName?: unknown
}

/** An observation of the named concept, made under the given circumstances. */
export function observationRecord(
  uuid: string,
  name: string,
  value: unknown,
  about: Circumstances,
  groupMembers: readonly ObservationRecord[] = [],
): ObservationRecord {
  const concept = conceptInEncounter(conceptNamed(name).uuid) ?? { uuid: '', name }
  const { encounterDateTime } = about
  return {
    uuid,
    concept,
    value,
    groupMembers,
    voided: false,
    observationDateTime: encounterDateTime,
    type: groupMembers.length ? null : 'dataType' in concept ? concept.dataType : null,
    ...about,
  }
}
