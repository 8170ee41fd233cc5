import type { Consultation, LoadedEncounter } from '../../common/domain/consultation/consultation'
import { consultationMapperOf } from '../../common/domain/consultation/consultationMapper'
import { encounterProviders } from '../../common/strategies/encounterProviders'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { ClinicalParameters } from '../clinicalParameters'
import type { ClinicalServices } from '../clinicalServices'
import { namedEncounter } from '../start/patientInitialization'
import { ConsultationHolder } from './holder'

/** The encounter that is being written, today or on the day that entries are dated back to; an empty one if none is. */
export async function activeEncounter(
  services: ClinicalServices,
  { enrollment, patientUuid, programUuid }: ClinicalParameters,
): Promise<LoadedEncounter> {
  const { constants, encounterService, retrospectiveEntryService, sessionService } = services
  const locationUuid = sessionService.getLoginLocationUuid()
  const day = retrospectiveEntryService.getRetrospectiveDate()
  const encounterType = await encounterService.getEncounterType(programUuid, locationUuid)
  const { data } = await encounterService.find({
    patientUuid,
    providerUuids: encounterProviders(services).map(({ uuid }) => uuid),
    includeAll: constants.includeAllObservations,
    encounterDateTimeFrom: DateUtil.parseLongDateToServerFormat(day),
    encounterDateTimeTo: DateUtil.parseLongDateToServerFormat(day),
    encounterTypeUuids: [encounterType?.uuid],
    patientProgramUuid: enrollment,
    locationUuid,
  })
  return day ? ({ ...data, encounterDateTime: day.getTime() } as LoadedEncounter) : data
}

/** With the patient's earlier diagnoses. */
export async function consultationOf(
  { configurations, diagnosisService }: ClinicalServices,
  { patientUuid }: Pick<ClinicalParameters, 'patientUuid'>,
  encounter: LoadedEncounter,
): Promise<Consultation> {
  const consultation = consultationMapperOf(configurations).map(encounter)
  await diagnosisService.populateDiagnosisInformation(patientUuid, consultation)
  return consultation
}

export async function consultationInitialization(services: ClinicalServices, parameters: ClinicalParameters) {
  const { encounterUuid, patientUuid } = parameters
  const encounter = await (encounterUuid
    ? namedEncounter(services, patientUuid, encounterUuid)
    : activeEncounter(services, parameters))
  return new ConsultationHolder(await consultationOf(services, parameters, encounter))
}
