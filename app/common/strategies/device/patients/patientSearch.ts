/*
 * Sends a patient search to one of two databases, the Android one in the app and the offline
 * search one elsewhere, with the parameters unchanged.
 */
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'

interface Searcher {
  search(parameters: PatientSearchParameters): Promise<PatientSearchAnswer>
}

export interface PatientSearchChoice {
  readonly offlineService: { isAndroidApp(): boolean }
  readonly offlineSearchDbService: Searcher
  readonly androidDbService: Searcher
}

export const searchPatients = (services: PatientSearchChoice, parameters: PatientSearchParameters) =>
  (services.offlineService.isAndroidApp() ? services.androidDbService : services.offlineSearchDbService).search(
    parameters,
  )
