import type { EncounterTransaction, ObservationRecord } from '../../../records/encounter'
import { clock } from '../../../util/dates/clock'
import { DateUtil } from '../../../util/dates/dateUtil'
import type { StoredEncounter } from '../localStore'
import type { Answer } from './nativeObjects'
import { readAnswer as read, readList } from './shellAnswers'

/** A shell refuses an encounter without a provider, and the server has some. */
const NOBODY = { uuid: '' }

export const encounterForShell = (encounter: EncounterTransaction): EncounterTransaction =>
  encounter.providers?.length ? encounter : { ...encounter, providers: [NOBODY] }

const withoutNobody = ({ encounter }: StoredEncounter): StoredEncounter => ({
  encounter: { ...encounter, providers: encounter.providers?.filter(({ uuid }) => uuid) },
})

export const readEncounters = (answer: Answer): readonly StoredEncounter[] =>
  readList<StoredEncounter>(answer).map(withoutNobody)

export function readEncounter(answer: Answer): StoredEncounter | undefined {
  const stored = read<StoredEncounter | undefined>(answer)
  return stored && withoutNobody(stored)
}

/** Each observation needs its encounter and a name: notes come with their concept's identifier alone. */
export const observationsForShell = ({
  encounterUuid,
  observations = [],
}: EncounterTransaction): readonly ObservationRecord[] =>
  observations.map(({ concept, ...observation }) => ({
    ...observation,
    concept: { ...concept, name: concept?.name ?? '' },
    encounterUuid,
  }))

interface ActiveQuery {
  readonly providerUuid: string | undefined
  readonly encounterType: unknown
}

/**
 * Whether an encounter is the one that is being written. A shell also finds one whose type only contains the one asked
 * for, or that was saved under a clock that ran ahead.
 */
export function isUnderWay({ encounter }: StoredEncounter, query: ActiveQuery, sessionMinutes: number): boolean {
  const { encounterDateTime, encounterType = '', providers } = encounter
  const distance = Math.abs(Number(clock.now()) - Number(DateUtil.parse(encounterDateTime)))
  const isOfType = encounterType?.toUpperCase() === String(query.encounterType).toUpperCase()
  return isOfType && providers?.[0]?.uuid === query.providerUuid && distance <= sessionMinutes * 60_000
}
