/*
 * Serves the clinical pages with patients from the device: single records, searches, photos that
 * still wait to be sent, and the context of a patient. `getPatient` and `getPatientContext` read
 * through `stored`, which adds the photo and rejects with `NotOnDevice` when there is no profile;
 * `getUnsentPhotos` reads profiles itself and skips missing ones. Searches go to the database that
 * `searchPatients` picks for the platform.
 */
import { PatientContextMapper, type PatientContextRecord } from '../../../domain/patient/patientContextMapper'
import { JPEG } from '../../../domain/patient/photo'
import type { PushQueue } from '../../../offline/queue/pushEvent'
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { Envelope } from '../../../records/common'
import type { PatientRecord } from '../../../records/patient'
import { NotOnDevice } from '../../../util/calls/notOnDevice'
import type { PatientDomainService } from '../../domainServices'
import { emptyList, emptyRecord } from '../../fixedAnswers'
import { withPreferred } from '../../preferredName'
import { type PatientSearchChoice, searchPatients } from './patientSearch'

/** The part of the address that the clinic's lists show. */
const ADDRESS_FIELD = 'cityVillage'
const RECENT_DAYS = 14

type Services = StoreChoice & PatientSearchChoice & { readonly eventQueue: Pick<PushQueue, 'unsentAmong'> }

/** The patients of the clinical pages. */
export class PatientService implements PatientDomainService {
  constructor(private readonly services: Services) {}

  async getPatient(uuid: string): Promise<Envelope<PatientRecord>> {
    return { data: withPreferred(await this.stored(uuid)) }
  }

  private async stored(uuid: string): Promise<PatientRecord> {
    const profile = await storeOf(this.services).getPatientByUuid(uuid)
    if (!profile) throw new NotOnDevice(`The patient ${uuid} is not on this device`)
    // The photo is kept beside the patient in the profile, so it is put on a new record; the
    // stored one isn't changed.
    return profile.image ? { ...profile.patient, image: profile.image } : profile.patient
  }

  search(query?: string, offset?: number, identifier?: string) {
    return searchPatients(this.services, {
      q: query,
      identifier,
      startIndex: offset || 0,
      addressFieldName: ADDRESS_FIELD,
    })
  }

  /**
   * Null, 0 and a missing duration all ask for `RECENT_DAYS`, so 0 gives 14 and 3 gives 3.
   */
  getRecentPatients(duration?: number | null) {
    return searchPatients(this.services, {
      q: '',
      startIndex: 0,
      addressFieldName: ADDRESS_FIELD,
      duration: duration || RECENT_DAYS,
    })
  }

  async getUnsentPhotos(patientUuids: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const store = storeOf(this.services)
    const unsent = await this.services.eventQueue.unsentAmong(store.getCurrentDbName() ?? '', patientUuids)
    const photos = new Map<string, string>()
    // The map gets no entry for a patient with nothing unsent or without a photo.
    for (const uuid of unsent) {
      const profile = await store.getPatientByUuid(uuid)
      if (profile?.image) photos.set(uuid, JPEG + profile.image)
    }
    return photos
  }

  async getPatientContext(
    patientUuid: string,
    personAttributeTypes: readonly string[] = [],
    extraIdentifierTypes: readonly string[] = [],
  ): Promise<Envelope<PatientContextRecord>> {
    const mapper = new PatientContextMapper()
    // The tablet shows neither attributes nor further numbers, whatever is asked for.
    if (this.services.offlineService.isAndroidApp()) return { data: mapper.map(await this.stored(patientUuid)) }
    // Neither read needs the other, so they run together; a patient who isn't there still fails
    // the whole call. The types are read just when attributes were asked for.
    const [patient, types] = await Promise.all([
      this.stored(patientUuid),
      personAttributeTypes.length ? storeOf(this.services).getAttributeTypes() : [],
    ])
    return { data: mapper.map(patient, personAttributeTypes, types, extraIdentifierTypes) }
  }

  getRelationships = emptyRecord
  findPatients = emptyList
}
