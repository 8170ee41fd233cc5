import { hasIdentifier, isRecord } from '../../../page/http/answers'
import { failureStatus, HttpFailure } from '../../../page/http/http'
import type { PatientProfile } from '../../../records/patient'
import type { PatientEvent, QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { AS_RECORD, type PushServices } from './pushServices'

const isNewPatient = ({ url, patientUuid }: PatientEvent) => !url.includes(patientUuid)

export async function sendPatient(
  services: PushServices,
  item: QueueItem,
  event: PatientEvent,
  database: Database | undefined,
): Promise<boolean> {
  const profile = await storeOf(services).getPatientByUuidForPost(event.patientUuid, database)
  if (!profile) return false
  await services.eventQueue.remember(item, { posted: {} })
  try {
    await post(services, event, profile)
  } catch (failure) {
    if (!item.posted || !isNewPatient(event) || !saysAlreadyThere(failure)) throw failure
    services.messagingService.hideMessages('error')
    // The earlier post did arrive, but without what has been edited since. If the server doesn't know the patient, it
    // meant something else.
    const edit = { ...event, url: event.url + event.patientUuid }
    await post(services, edit, profile).catch(refusal =>
      Promise.reject(failureStatus(refusal) === 404 ? failure : refusal),
    )
  }
  return true
}

function saysAlreadyThere(failure: unknown): boolean {
  if (!(failure instanceof HttpFailure) || failure.status !== 400) return false
  const { detail } = (failure.data as { readonly error?: { readonly detail?: unknown } } | null)?.error ?? {}
  return String(detail).includes('org.hibernate.NonUniqueObjectException')
}

function post({ http }: PushServices, event: PatientEvent, profile: PatientProfile): Promise<unknown> {
  const { preferredName: _, preferredAddress: __, ...person } = profile.patient.person
  const patient = isNewPatient(event) ? { ...profile.patient, person } : profile.patient
  const accepts = (data: unknown) => isRecord(data) && hasIdentifier('uuid', event.patientUuid)(data.patient)
  return http.post(event.url, { ...profile, patient, relationships: [] }, { ...AS_RECORD, accepts })
}
