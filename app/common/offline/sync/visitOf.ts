import { failureStatus, NO_ANSWER } from '../../page/http/http'
import type { EncounterTransaction, VisitRecord } from '../../records/encounter'
import type { Constants } from '../../util/constants/constants'
import { grouped } from '../store/groupedWrite'
import type { GroupedWrite } from '../store/localStore'
import type { EventLogService } from './eventLogService'

/** The category of a visit that is to be read again. The event log tells of no visits. */
export const VISIT = 'visit'

interface Services {
  readonly constants: Pick<Constants, 'hostURL' | 'visitUrl'>
  readonly eventLogService: Pick<EventLogService, 'getDataForUrl'>
}

const addressOf = ({ constants }: Pick<Services, 'constants'>, visitUuid: string) =>
  `${constants.visitUrl}/${encodeURIComponent(visitUuid)}`

/** The visit that an encounter belongs to, as the server has it now. */
export async function visitOf(
  services: Services,
  { visitUuid }: EncounterTransaction,
): Promise<VisitRecord | undefined> {
  if (!visitUuid) return undefined
  return (await services.eventLogService.getDataForUrl<VisitRecord>(addressOf(services, visitUuid))).data
}

/**
 * What stores a visit. The store deletes none: one that the server has deleted is kept as nobody's, so that it is not
 * taken for its patient's latest.
 */
export const visitWrite = (visit: VisitRecord): GroupedWrite =>
  grouped('insertVisitData', visit.voided ? { ...visit, patient: { uuid: '' } } : visit)

/** The visit in which the device has an encounter may be gone: nothing else tells of that. */
export const hasLeftVisit = (before: EncounterTransaction | undefined, after: EncounterTransaction): boolean =>
  Boolean(before?.visitUuid) && before?.visitUuid !== after.visitUuid

/**
 * What stores the visit of an encounter. An encounter is worth having without it: a visit that the server doesn't give
 * is noted, and asked for again at later runs. Without a connection this fails.
 */
export async function visitWrites(
  services: Services,
  encounter: EncounterTransaction,
): Promise<readonly GroupedWrite[]> {
  try {
    const visit = await visitOf(services, encounter)
    return visit ? [visitWrite(visit)] : []
  } catch (failure) {
    if (failureStatus(failure) === NO_ANSWER) throw failure
    return visitForLater(services, encounter)
  }
}

/** What notes that the visit of an encounter is still to be read. */
export function visitForLater(
  services: Pick<Services, 'constants'>,
  { visitUuid }: EncounterTransaction,
): readonly GroupedWrite[] {
  const url = addressOf(services, visitUuid ?? '').slice(services.constants.hostURL.length)
  return [grouped('postponeObject', { url, category: VISIT, uuid: '' })]
}
