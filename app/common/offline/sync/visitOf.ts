import { failureStatus, NO_ANSWER } from '../../page/http/http'
import type { EncounterTransaction, VisitRecord } from '../../records/encounter'
import type { Constants } from '../../util/constants/constants'
import type { EventLogService } from './eventLogService'

interface Services {
  readonly constants: Pick<Constants, 'visitUrl'>
  readonly eventLogService: Pick<EventLogService, 'getDataForUrl'>
}

/**
 * The visit that an encounter belongs to. An encounter is worth storing without it, unless it can be had as soon as
 * there is a connection.
 */
export async function visitOf(
  { constants, eventLogService }: Services,
  { visitUuid }: EncounterTransaction,
): Promise<VisitRecord | undefined> {
  if (!visitUuid) return undefined
  try {
    return (await eventLogService.getDataForUrl<VisitRecord>(`${constants.visitUrl}/${encodeURIComponent(visitUuid)}`))
      .data
  } catch (failure) {
    if (failureStatus(failure) === NO_ANSWER) throw failure
    return undefined
  }
}
