/*
 * Turns registration forms into stored patient profiles and queues each save for the server. A
 * form is mapped to a request, completed with identifiers, uuids and the current provider, and
 * written in a callback that is handed to the event queue. An update does its mapping inside that
 * callback, on the profile as stored at that moment, and carries over what the form doesn't hold.
 * Reads add the preferred name, typed attributes and the present names of relatives.
 */
import type { AttributeType } from '../../../domain/registration/attributeFormatter'
import {
  CreatePatientRequestMapper,
  type PatientProfileRequest,
} from '../../../domain/registration/createPatientRequestMapper'
import { editedParts } from '../../../domain/registration/editedParts'
import { identifierOfType } from '../../../domain/registration/identifier'
import type { PatientForm } from '../../../domain/registration/patient'
import { nameOfRelative, type RelatedPerson, type Relationship } from '../../../domain/registration/relationships'
import { storedIdentifiers } from '../../../domain/registration/storedIdentifiers'
import { completeProfile } from '../../../domain/registration/storedProfile'
import { withTypedAttributes } from '../../../domain/registration/typedAttributes'
import type { PushQueue } from '../../../offline/queue/pushEvent'
import { type StoreChoice, storeOf } from '../../../offline/store/storeOf'
import type { Uuids } from '../../../page/browser/uuids'
import type { PageSession } from '../../../page/session'
import type { Envelope } from '../../../records/common'
import type { PatientIdentifier, PatientProfile, PersonAttribute } from '../../../records/patient'
import type { PatientSearchParameters } from '../../../records/patientSearch'
import { NotOnDevice } from '../../../util/calls/notOnDevice'
import type { Constants } from '../../../util/constants/constants'
import type { Clock } from '../../../util/dates/clock'
import { diagnosticLog } from '../../../util/diagnosticLog'
import { withPreferred } from '../../preferredName'
import type { OfflinePatientServiceStrategy } from './offlinePatientServiceStrategy'

interface Services extends StoreChoice {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'RESTWS_V1'>
  readonly eventQueue: Pick<PushQueue, 'saveAndQueue'>
  readonly offlinePatientServiceStrategy: OfflinePatientServiceStrategy
  readonly patientConfiguration: { readonly attributeTypes: readonly AttributeType[] }
  readonly session: Pick<PageSession, 'currentProvider'>
  readonly uuids: Uuids
}

type TypesOfAttributes = Parameters<typeof withTypedAttributes>[1]

/** A stored patient as the forms read her. */
const asRead = (profile: PatientProfile, types: TypesOfAttributes): PatientProfile => ({
  ...profile,
  patient: withTypedAttributes(withPreferred(profile.patient), types),
})

/** The edited patient with those attributes of the stored one for which the form has no field, and which still count. */
function withOthers(profile: PatientProfile, { patient: stored }: PatientProfile, types: TypesOfAttributes) {
  const { attributes = [] } = profile.patient.person
  const isOf =
    ({ attributeType }: PersonAttribute) =>
    (each: { readonly uuid: string }) =>
      each.uuid === attributeType.uuid
  // Keeps a stored attribute when its type is in `types` and the form gave none of that type. With
  // phone and household stored, both in `types`, and a form that gives phone alone, the form's
  // phone stays and the stored household is added. Without this an edit would drop household, as
  // the profile is written whole.
  const others = stored.person.attributes?.filter(
    attribute => types.some(isOf(attribute)) && !attributes.map(each => each.attributeType).some(isOf(attribute)),
  )
  const person = { ...profile.patient.person, attributes: [...attributes, ...(others ?? [])] }
  return { ...profile, patient: { ...profile.patient, person } }
}

/** Registers and edits patients on the device. The push sends them later. */
export class PatientServiceStrategy {
  constructor(private readonly services: Services) {}

  async search(request: { readonly params: PatientSearchParameters }) {
    return (await this.services.offlinePatientServiceStrategy.search(request)).data
  }

  async get(uuid: string): Promise<PatientProfile> {
    const types = await this.services.offlinePatientServiceStrategy.getAttributeTypes()
    return this.withRelatives(asRead(await this.stored(uuid), types))
  }

  async create(patient: PatientForm): Promise<Envelope<PatientProfile | undefined>> {
    const { offlinePatientServiceStrategy: local, patientConfiguration } = this.services
    const request = this.requestOf(patient, patientConfiguration.attributeTypes)
    const profile = this.complete(request, storedIdentifiers(patient))
    // The queue gets the uuid of the completed profile, but the address gets the one from the
    // form, which a new patient lacks. Her address therefore ends in `patientprofile/`.
    return this.save(profile.patient.uuid, request.patient.uuid, () => local.create(profile))
  }

  /** `edit` gets the patient as she is stored by then: no other save, download or answer of the server comes between. */
  async update(
    uuid: string,
    edit: (stored: PatientProfile) => PatientForm,
    attributeTypes: readonly AttributeType[],
  ): Promise<Envelope<PatientProfile | undefined>> {
    const { offlinePatientServiceStrategy: local } = this.services
    // `wasUnsent` tells whether an earlier save of this patient still waits to be sent. It decides
    // below whether the old photo and the earlier list of edited parts are kept.
    const { data } = await this.save(uuid, uuid, async wasUnsent => {
      const stored = await this.stored(uuid)
      const types = await local.getAttributeTypes()
      // The form is as old as its page. The hospital may have added and given up kinds of attributes since.
      const form = edit(asRead(stored, attributeTypes))
      // Two lists of types are at work: `attributeTypes` are those that the form was built with,
      // `types` those that the device has now. The attributes without a field must be back in the
      // profile before `editedParts` compares it with the stored one, or the comparison would lack
      // them.
      const profile = withOthers(this.edited(stored, form, attributeTypes, wasUnsent), stored, types)
      // While a save is unsent, its edited parts still have to reach the server, so they are
      // joined with the new ones: [A] before and [A, B] now give [A, B]. Once it was sent, the
      // list starts afresh.
      const earlier = (wasUnsent && stored.edited) || []
      const edited = [...new Set([...earlier, ...editedParts(stored.patient, profile.patient, types)])]
      return local.create({ ...profile, edited })
    })
    // `data` may be undefined and is then answered as such.
    return { data: data && (await this.withRelatives(asRead(data, attributeTypes))) }
  }

  /** The patient with her relatives' present names, which may have been corrected since they were chosen. */
  private async withRelatives(profile: PatientProfile): Promise<PatientProfile> {
    const relationships = profile.relationships as readonly Relationship[] | undefined
    const named = relationships?.map(async each => ({
      ...each,
      personA: await this.asNamedNow(each.personA),
      personB: await this.asNamedNow(each.personB),
    }))
    // A profile without relationships is returned unchanged; otherwise each relationship is
    // copied, and the ones passed in keep their old names.
    return named ? { ...profile, relationships: await Promise.all(named) } : profile
  }

  /** Somebody who is no patient, or can't be read on this device, keeps the name that the relationship gives. */
  private async asNamedNow(person: RelatedPerson | undefined): Promise<RelatedPerson | undefined> {
    const { offlinePatientServiceStrategy: local } = this.services
    const untold = (failure: unknown) => diagnosticLog('The name of a relative could not be read', failure)
    // A failed read is logged and then treated like an unknown person, so one relative can't make
    // the whole patient unreadable.
    const stored = person && (await local.get(person.uuid).catch(untold))
    const [name] = stored?.patient.person.names ?? []
    return person && name ? { ...person, display: nameOfRelative(name) } : person
  }

  private async stored(uuid: string): Promise<PatientProfile> {
    const stored = await this.services.offlinePatientServiceStrategy.get(uuid)
    if (!stored) throw new NotOnDevice(`The patient ${uuid} is not on this device`)
    return stored
  }

  private edited(
    { image: earlier, patient: stored }: PatientProfile,
    form: PatientForm,
    attributeTypes: readonly AttributeType[],
    wasUnsent: boolean,
  ): PatientProfile {
    const { patient, ...request } = this.requestOf(form, attributeTypes)
    // The source is taken from the stored identifier of the same type, whatever the form says; a
    // type that wasn't stored gets none.
    const identifiers = storedIdentifiers(form, stored.identifiers).map(each => ({
      ...each,
      selectedIdentifierSource: identifierOfType(stored.identifiers, each.identifierType)?.selectedIdentifierSource,
    }))
    const [name, ...names] = patient.person.names ?? []
    // The first name keeps its stored uuid, so an edit of it stays the same name record.
    const person = { ...patient.person, names: [{ ...name, uuid: stored.person.names?.[0]?.uuid }, ...names] }
    // A form knows a saved photo by its address only, and the server doesn't have this one yet.
    const image = request.image ?? (wasUnsent ? earlier : undefined)
    // No `image` key is written when there is neither a new photo nor an unsent one.
    return this.complete({ ...request, ...(image && { image }), patient: { ...patient, person } }, identifiers)
  }

  private requestOf(patient: PatientForm, attributeTypes: readonly AttributeType[]): PatientProfileRequest {
    return new CreatePatientRequestMapper(this.services.clock.now()).mapFromPatient(attributeTypes, patient)
  }

  private complete(request: PatientProfileRequest, identifiers: readonly PatientIdentifier[]): PatientProfile {
    const { clock, session, uuids } = this.services
    return completeProfile(
      { ...request, patient: { ...request.patient, identifiers } },
      { now: clock.now(), newUuid: () => uuids.generateUuid(), creator: session.currentProvider },
    )
  }

  /** `known` is the name under which the server has the patient, or will have her when the push gets that far. */
  private save<T>(
    patientUuid: string,
    known: string | undefined,
    write: (wasUnsent: boolean) => Promise<T>,
  ): Promise<T> {
    const { constants, eventQueue } = this.services
    const dbName = storeOf(this.services).getCurrentDbName()
    // Thrown at once, not as a rejected promise, but both callers are async and turn it into one.
    // Nothing has been written or queued by then.
    if (!dbName) throw new Error('No patient database is open')
    // With 'p1' as `known` the address ends in `patientprofile/p1`, without it in
    // `patientprofile/`.
    const url = `${constants.RESTWS_V1}/zanvikcore/patientprofile/${known ?? ''}`
    return eventQueue.saveAndQueue({ url, patientUuid, dbName }, write)
  }
}
