import type { AttributeType } from '../../../domain/registration/attributeFormatter'
import {
  CreatePatientRequestMapper,
  type PatientProfileRequest,
} from '../../../domain/registration/createPatientRequestMapper'
import { editedParts } from '../../../domain/registration/editedParts'
import { identifierOfType } from '../../../domain/registration/identifier'
import type { PatientForm } from '../../../domain/registration/patient'
import { storedIdentifiers } from '../../../domain/registration/storedIdentifiers'
import { completeProfile } from '../../../domain/registration/storedProfile'
import { withTypedAttributes } from '../../../domain/registration/typedAttributes'
import type { PushQueue } from '../../../offline/queue/pushEvent'
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { Uuids } from '../../../page/browser/uuids'
import type { PageSession } from '../../../page/session'
import type { Envelope } from '../../../records/common'
import type { PatientProfile, PatientRecord } from '../../../records/patient'
import type { PatientSearchParameters } from '../../../records/patientSearch'
import { NotOnDevice } from '../../../util/calls/notOnDevice'
import type { Constants } from '../../../util/constants/constants'
import type { Clock } from '../../../util/dates/clock'
import { withPreferred } from '../../preferredName'
import type { OfflinePatientServiceStrategy } from './offlinePatientServiceStrategy'

interface Services extends StoreChoice {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'RESTWS_V1'>
  readonly eventQueue: Pick<PushQueue, 'saveAndQueue' | 'isUnsent'>
  readonly offlinePatientServiceStrategy: OfflinePatientServiceStrategy
  readonly patientConfiguration: { readonly attributeTypes: readonly AttributeType[] }
  readonly session: Pick<PageSession, 'currentProvider'>
  readonly uuids: Uuids
}

/** Registers and edits patients on the device. The push sends them later. */
export class PatientServiceStrategy {
  constructor(private readonly services: Services) {}

  async search(request: { readonly params: PatientSearchParameters }) {
    return (await this.services.offlinePatientServiceStrategy.search(request)).data
  }

  async get(uuid: string): Promise<PatientProfile> {
    const { offlinePatientServiceStrategy: local } = this.services
    const stored = await local.get(uuid)
    if (!stored) throw new NotOnDevice(`The patient ${uuid} is not on this device`)
    return { ...stored, patient: withTypedAttributes(withPreferred(stored.patient), await local.getAttributeTypes()) }
  }

  async create(patient: PatientForm): Promise<Envelope<PatientProfile | undefined>> {
    const request = this.requestOf(patient, this.services.patientConfiguration.attributeTypes)
    return this.save({ ...request, patient: { ...request.patient, identifiers: storedIdentifiers(patient) } })
  }

  /** `stored` is the patient as it was read for the form. The store replaces a patient in one step, or not at all. */
  async update(
    patient: PatientForm,
    stored: PatientRecord,
    attributeTypes: readonly AttributeType[],
  ): Promise<Envelope<PatientProfile | undefined>> {
    const request = this.requestOf(patient, attributeTypes)
    const current = await this.services.offlinePatientServiceStrategy.get(stored.uuid)
    const identifiers = storedIdentifiers(patient, current?.patient.identifiers).map(each => ({
      ...each,
      selectedIdentifierSource: identifierOfType(stored.identifiers, each.identifierType)?.selectedIdentifierSource,
    }))
    const [name, ...names] = request.patient.person.names ?? []
    const person = { ...request.patient.person, names: [{ ...name, uuid: stored.person.names?.[0]?.uuid }, ...names] }
    const isUnsent = await this.services.eventQueue.isUnsent(this.dbName, stored.uuid)
    // A form knows a saved photo by its address only, and the server doesn't have this one yet.
    const image = request.image ?? (isUnsent ? current?.image : undefined)
    const { data } = await this.save(
      { ...request, ...(image && { image }), patient: { ...request.patient, person, identifiers } },
      current && (isUnsent ? current : { ...current, edited: [] }),
    )
    return { data: data && { ...data, patient: withTypedAttributes(withPreferred(data.patient), attributeTypes) } }
  }

  private requestOf(patient: PatientForm, attributeTypes: readonly AttributeType[]): PatientProfileRequest {
    return new CreatePatientRequestMapper(this.services.clock.now()).mapFromPatient(attributeTypes, patient)
  }

  private get dbName(): string {
    const dbName = storeOf(this.services).getCurrentDbName()
    if (!dbName) throw new Error('No patient database is open')
    return dbName
  }

  /** `before` is what the save replaces. */
  private async save(
    request: PatientProfileRequest,
    before?: PatientProfile,
  ): Promise<Envelope<PatientProfile | undefined>> {
    const { clock, constants, eventQueue, offlinePatientServiceStrategy: local, session, uuids } = this.services
    const profile = completeProfile(request, {
      now: clock.now(),
      newUuid: () => uuids.generateUuid(),
      creator: session.currentProvider,
    })
    const patientUuid = profile.patient.uuid
    const url = `${constants.RESTWS_V1}/zanvikcore/patientprofile/${request.patient.uuid ?? ''}`
    const edited = before?.edited && [
      ...new Set([...before.edited, ...editedParts(before.patient, profile.patient, await local.getAttributeTypes())]),
    ]
    return eventQueue.saveAndQueue({ url, patientUuid, dbName: this.dbName }, () =>
      local.create(edited ? { ...profile, edited } : profile),
    )
  }
}
