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

const minutesSince = ({ encounter }: StoredEncounter) =>
  (Number(clock.now()) - Number(DateUtil.parse(encounter.encounterDateTime))) / 60_000

/**
 * Whether an encounter is one that is being written. A shell also finds one whose type only contains the one asked for,
 * or that was saved under a clock that ran ahead.
 */
function isUnderWay(stored: StoredEncounter, query: ActiveQuery, sessionMinutes: number): boolean {
  const { encounterType = '', providers } = stored.encounter
  const isOfType = encounterType?.toUpperCase() === String(query.encounterType).toUpperCase()
  const isOfProvider = providers?.[0]?.uuid === query.providerUuid
  return isOfType && isOfProvider && Math.abs(minutesSince(stored)) <= sessionMinutes
}

/**
 * The newest encounter under way. Of several a shell finds any, so it is asked for later ones until it finds none.
 * @param find What the shell finds among those of the last minutes.
 * @param readAll All of the patient's, which may be a long record.
 */
export function newestUnderWay(
  query: ActiveQuery,
  sessionMinutes: number,
  find: (minutes: number) => StoredEncounter | undefined,
  readAll: () => readonly StoredEncounter[],
): StoredEncounter | undefined {
  let newest: StoredEncounter | undefined
  for (let minutes = sessionMinutes; minutes >= 0; ) {
    const found = find(minutes)
    if (!found) break
    if (!isUnderWay(found, query, sessionMinutes)) {
      const underWay = readAll().filter(each => isUnderWay(each, query, sessionMinutes))
      return underWay.sort((one, other) => minutesSince(one) - minutesSince(other))[0]
    }
    newest = found
    minutes = Math.min(minutes, Math.ceil(minutesSince(found))) - 1
  }
  return newest
}
