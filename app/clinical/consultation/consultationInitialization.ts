import type { Consultation, LoadedEncounter } from '../../common/domain/consultation/consultation'
import { consultationMapperOf } from '../../common/domain/consultation/consultationMapper'
import { runningEncounter } from '../../common/strategies/recording/runningEncounter'
import { sameRecord } from '../../common/util/sameRecord'
import type { ClinicalParameters } from '../clinicalParameters'
import type { ClinicalServices } from '../clinicalServices'
import { namedEncounter } from '../start/patientInitialization'
import { ConsultationHolder } from './holder'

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

function encounterOf(services: ClinicalServices, parameters: ClinicalParameters): Promise<LoadedEncounter> {
  const { encounterUuid, patientUuid } = parameters
  return encounterUuid ? namedEncounter(services, patientUuid, encounterUuid) : runningEncounter(services, parameters)
}

export async function consultationInitialization(services: ClinicalServices, parameters: ClinicalParameters) {
  const encounter = await encounterOf(services, parameters)
  return new ConsultationHolder(await consultationOf(services, parameters, encounter))
}

/**
 * What is not saved yet stays on the screen, also what is typed there before a slow server has answered. So do the
 * templates that were chosen, if nothing else has changed.
 */
export async function readAgain(
  services: ClinicalServices,
  parameters: ClinicalParameters,
  holder: ConsultationHolder,
): Promise<void> {
  const { current } = holder
  if (current.isEdited) return
  const encounter = await encounterOf(services, parameters)
  const read = await consultationOf(services, parameters, encounter)
  // Another board may have been opened since, and be in use.
  if (holder.current !== current || current.isEdited) return
  if (!sameRecord(encounter, current.encounter)) {
    holder.show(read)
    return
  }
  const { pastDiagnoses, savedDiagnosesFromCurrentEncounter } = read
  Object.assign(current, { pastDiagnoses, savedDiagnosesFromCurrentEncounter, lacksSavedDiagnoses: false })
}
