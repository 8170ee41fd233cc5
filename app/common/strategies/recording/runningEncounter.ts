import type { LoadedEncounter } from '../../domain/consultation/consultation'
import type { Constants } from '../../util/constants/constants'
import { DateUtil } from '../../util/dates/dateUtil'
import type { DomainServices } from '../domainServices'
import { encounterProviders, type ProviderSources } from '../encounterProviders'
import type { RetrospectiveEntryService } from '../shared/retrospectiveEntryService'

export interface RunningServices extends ProviderSources, Pick<DomainServices, 'encounterService'> {
  readonly constants: Constants
  readonly retrospectiveEntryService: Pick<RetrospectiveEntryService, 'getRetrospectiveDate'>
  readonly sessionService: { getLoginLocationUuid(): string | null | undefined }
}

interface Sought {
  readonly patientUuid: string
  readonly programUuid?: string | null
  /** The patient's enrolment in that program. */
  readonly enrollment?: string | null
}

/** The consultation that is being written, today or on the day that entries are dated back to; an empty one if none is. */
export async function runningEncounter(
  services: RunningServices,
  { enrollment, patientUuid, programUuid }: Sought,
): Promise<LoadedEncounter> {
  const { constants, encounterService, retrospectiveEntryService, sessionService } = services
  const locationUuid = sessionService.getLoginLocationUuid()
  const day = retrospectiveEntryService.getRetrospectiveDate()
  // Without its offset the server would take it for another hour, and find nothing.
  const from = day && DateUtil.getDateTimeInSpecifiedFormat(day, constants.ServerDateTimeFormat)
  const encounterType = await encounterService.getEncounterType(programUuid, locationUuid)
  const { data } = await encounterService.find({
    patientUuid,
    providerUuids: encounterProviders(services).map(({ uuid }) => uuid),
    includeAll: constants.includeAllObservations,
    encounterDateTimeFrom: from,
    encounterDateTimeTo: from,
    encounterTypeUuids: [encounterType?.uuid],
    patientProgramUuid: enrollment ?? undefined,
    locationUuid,
  })
  return day ? ({ ...data, encounterDateTime: day.getTime() } as LoadedEncounter) : data
}
