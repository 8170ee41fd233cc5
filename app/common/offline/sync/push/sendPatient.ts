import { nameAndNumber } from '../../../domain/patient/identifierText'
import { editedParts, overServer } from '../../../domain/registration/editedParts'
import { identifierOfType } from '../../../domain/registration/identifier'
import { withServerNumbers } from '../../../domain/registration/storedIdentifiers'
import { hasIdentifier, isRecord } from '../../../page/http/answers'
import type { PatientIdentifier, PatientProfile, PatientRecord, PersonRecord } from '../../../records/patient'
import { calendarDayText } from '../../../util/dates/calendarDay'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { PatientEvent, QueueItem } from '../../queue/pushEvent'
import { grouped } from '../../store/groupedWrite'
import type { Database } from '../../store/localStore'
import { isClearedUnnamed } from '../../store/pushShape'
import { storeOf } from '../../store/storeOf'
import { isAtServer } from '../atServer'
import { PATIENCE } from '../download'
import { DeletedAtServer } from './deletedAtServer'
import { AS_RECORD, type PushServices } from './pushServices'

const isNewPatient = ({ url, patientUuid }: PatientEvent) => !url.includes(patientUuid)

const asEdit = (event: PatientEvent) => (isNewPatient(event) ? { ...event, url: event.url + event.patientUuid } : event)

export async function sendPatient(
  services: PushServices,
  item: QueueItem,
  named: PatientEvent,
  database: Database | undefined,
): Promise<boolean> {
  // An earlier post may have arrived, but without what has been edited since.
  const isRepeated = isNewPatient(named) && item.posted && (await isAtServer(services, 'patient', named.patientUuid))
  const event = isRepeated ? asEdit(named) : named
  if (isNewPatient(event) && !item.posted)
    await services.eventQueue.betweenSaves(() => noteEditsFromNow(services, event, database))
  const profile = await storeOf(services).getPatientByUuidForPost(event.patientUuid, database)
  if (!profile) return false
  await services.eventQueue.remember(item, { posted: {} })
  const { data } = await post(services, event, profile, database)
  // The patient has arrived whatever becomes of this.
  await services.eventQueue
    .betweenSaves(() => keepNumbers(services, event, data.patient, database))
    .catch(failure => diagnosticLog('The numbers of a sent patient could not be stored', failure))
  return true
}

/**
 * Should the answer be lost, the server has this patient, and others can change her before the device asks again. Then
 * only what was edited since the first post may go over that.
 */
async function noteEditsFromNow(
  services: PushServices,
  { patientUuid }: PatientEvent,
  database: Database | undefined,
): Promise<void> {
  const store = storeOf(services)
  const current = await store.getPatientByUuid(patientUuid, database)
  if (current) await store.createPatient({ ...current, edited: [] }, database)
}

/**
 * The download comes later, and never for a patient who lives outside the device's area. A cleared number that the
 * server turns out to have is taken back by one more post.
 */
async function keepNumbers(
  services: PushServices,
  event: PatientEvent,
  { identifiers: atServer }: PatientRecord,
  database: Database | undefined,
): Promise<void> {
  const store = storeOf(services)
  const current = await store.getPatientByUuid(event.patientUuid, database)
  const stored = current?.patient.identifiers ?? []
  if (!current || !atServer?.length || stored.every(({ uuid }) => uuid)) return
  const identifiers = withServerNumbers(stored, atServer)
  const isStillThere = (cleared: PatientIdentifier) => identifierOfType(identifiers, cleared.identifierType)
  if (stored.filter(isClearedUnnamed).some(isStillThere)) await services.eventQueue.addToEventQueue(asEdit(event))
  await store.createPatient({ ...current, patient: { ...current.patient, identifiers } }, database)
}

/**
 * Of a moment the server would keep the day that it has in the server's own time zone. So the birth date goes as the
 * bare day, which is the same everywhere.
 */
function personToPost({ preferredName, preferredAddress, ...person }: PersonRecord, isNew: boolean): PersonRecord {
  const birthdate = calendarDayText(person.birthdate)
  return { ...person, ...(!isNew && { preferredName, preferredAddress }), birthdate }
}

async function post(
  services: PushServices,
  event: PatientEvent,
  // An edit that was cut short has left its event, and nothing to say.
  { edited = [], ...profile }: PatientProfile,
  database: Database | undefined,
) {
  const isNew = isNewPatient(event)
  const current = isNew ? profile.patient : await overCurrent(services, profile.patient, edited, database)
  const patient = { ...current, person: personToPost(current.person, isNew) }
  const accepts = (data: unknown) => isRecord(data) && hasIdentifier('uuid', event.patientUuid)(data.patient)
  return services.http.post<PatientProfile>(
    event.url,
    { ...profile, patient, relationships: [] },
    { ...AS_RECORD, accepts, about: nameAndNumber(profile.patient) },
  )
}

/**
 * The patient as the server has her now, with what was edited here. What others have changed is noted for the next
 * download: the event log tells nothing of a patient who lives outside the device's area.
 */
async function overCurrent(
  services: PushServices,
  own: PatientRecord,
  edited: readonly string[],
  database: Database | undefined,
): Promise<PatientRecord> {
  const { constants, http } = services
  const store = storeOf(services)
  const address = `${constants.RESTWS_V1}/patient/${encodeURIComponent(own.uuid)}?v=full`
  const { data } = await http.get<PatientRecord>(address, {
    fresh: true,
    patience: PATIENCE,
    accepts: hasIdentifier('uuid', own.uuid),
    about: nameAndNumber(own),
  })
  const types = await store.getAttributeTypes()
  if (data.voided || editedParts(own, data, types).some(part => !edited.includes(part))) {
    const note = { url: address.slice(constants.hostURL.length), category: 'patient', uuid: own.uuid }
    await store.writeGroup([grouped('postponeObject', note)], database)
  }
  if (data.voided) throw new DeletedAtServer(address, own)
  return overServer(own, edited, data, types)
}
