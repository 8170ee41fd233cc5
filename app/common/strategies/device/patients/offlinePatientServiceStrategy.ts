/*
 * Gives registration its access to the device's patients: searches go to the database that
 * `searchPatients` picks, everything else straight to the store, which is looked up anew at each
 * call.
 */
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { PatientProfile } from '../../../records/patient'
import type { PatientSearchParameters } from '../../../records/patientSearch'
import { type PatientSearchChoice, searchPatients } from './patientSearch'

/** The patients that are kept on the device, for registration. */
export class OfflinePatientServiceStrategy {
  constructor(private readonly services: StoreChoice & PatientSearchChoice) {}

  search = ({ params }: { readonly params: PatientSearchParameters }) => searchPatients(this.services, params)
  /**
   * The answer may be empty; `PatientServiceStrategy` turns that into an error in its `stored`.
   */
  get = (uuid: string) => storeOf(this.services).getPatientByUuid(uuid)
  create = (profile: PatientProfile) => storeOf(this.services).createPatient(profile)
  deletePatientData = (uuid: string) => storeOf(this.services).deletePatientData(uuid)
  getAttributeTypes = () => storeOf(this.services).getAttributeTypes()
}
