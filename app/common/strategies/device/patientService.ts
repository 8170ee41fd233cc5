/*
 * Reads patients for the clinical pages from the device. Single patients come from the store by
 * uuid and fail when they aren't there, while both searches go through `searchPatients`, which
 * picks the database by platform. `getPatientContext` builds on the same read and passes the
 * record through `PatientContextMapper`.
 */
import { PatientContextMapper, type PatientContextRecord } from '../../domain/patient/patientContextMapper'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { Envelope } from '../../records/common'
import type { PatientRecord } from '../../records/patient'
import type { PatientDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'
import { withPreferred } from '../preferredName'
import { type PatientSearchChoice, searchPatients } from './patientSearch'

/** The part of the address that the clinic's lists show. */
const ADDRESS_FIELD = 'cityVillage'
const RECENT_DAYS = 14

/** The patients of the clinical pages. */
export class PatientService implements PatientDomainService {
  constructor(private readonly services: StoreChoice & PatientSearchChoice) {}

  async getPatient(uuid: string): Promise<Envelope<PatientRecord>> {
    return { data: withPreferred(await this.stored(uuid)) }
  }

  private async stored(uuid: string): Promise<PatientRecord> {
    const profile = await storeOf(this.services).getPatientByUuid(uuid)
    // A missing profile becomes a rejection here, so `getPatient` and `getPatientContext` can take
    // the record for granted.
    if (!profile) throw new Error(`The patient ${uuid} is not on this device`)
    return profile.patient
  }

  search(query?: string, offset?: number, identifier?: string) {
    return searchPatients(this.services, { q: query, identifier, startIndex: offset || 0, addressFieldName: ADDRESS_FIELD })
  }

  /**
   * The default holds for a duration that is left out: `getRecentPatients()` asks for 14,
   * `getRecentPatients(3)` for 3.
   */
  getRecentPatients(duration: number = RECENT_DAYS) {
    return searchPatients(this.services, { q: '', startIndex: 0, addressFieldName: ADDRESS_FIELD, duration })
  }

  async getPatientContext(
    patientUuid: string,
    personAttributeTypes: readonly string[] = [],
    extraIdentifierTypes: readonly string[] = [],
  ): Promise<Envelope<PatientContextRecord>> {
    const patient = await this.stored(patientUuid)
    const mapper = new PatientContextMapper()
    // The tablet's page head has no room for more than names and numbers.
    if (this.services.offlineService.isAndroidApp()) return { data: mapper.map(patient) }
    // The attribute types are read from the store just when some were asked for; otherwise the
    // mapper gets an empty list of types.
    const types = personAttributeTypes.length ? await storeOf(this.services).getAttributeTypes() : []
    return { data: mapper.map(patient, personAttributeTypes, types, extraIdentifierTypes) }
  }

  getRelationships = (_patientUuid: string) => emptyRecord()
  findPatients = async (_parameters: object): Promise<Envelope<PatientRecord[]>> => ({ data: [] })
}
