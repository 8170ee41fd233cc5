import type { Answer } from '../../../offline/store/tablet/nativeObjects'
import { readAnswer } from '../../../offline/store/tablet/shellAnswers'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'

export interface PatientSearchChoice {
  readonly offlineService: { isAndroidApp(): boolean }
  readonly offlineSearchDbService: { search(parameters: PatientSearchParameters): Promise<PatientSearchAnswer> }
  /** The search of the tablet's shell, which takes and answers JSON texts. */
  readonly AndroidOfflineService: { search(parameters: string): Answer }
}

export async function searchPatients(
  services: PatientSearchChoice,
  parameters: PatientSearchParameters,
): Promise<PatientSearchAnswer> {
  if (!services.offlineService.isAndroidApp()) return services.offlineSearchDbService.search(parameters)
  return readAnswer(services.AndroidOfflineService.search(JSON.stringify(parameters)))
}
