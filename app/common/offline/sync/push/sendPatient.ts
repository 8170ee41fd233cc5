import { failureStatus, HttpFailure } from '../../../page/http'
import type { PatientProfile } from '../../../records/patient'
import { asEdit, type PushEvent } from '../../queue/pushEvent'
import { storeOf } from '../../store/storeOf'
import { PATIENCE } from '../download'
import { mayBeStored, notePost, wasPostedBefore } from './patientPosts'
import { AS_JSON, type PushServices, type Send } from './pushServices'

type PatientEvent = Extract<PushEvent, { url: string }>

export const sendPatient: Send<PatientEvent> = async (services, item, event, database) => {
  const read = () => storeOf(services).getPatientByUuidForPost(event.patientUuid, database)
  const profile = await read()
  if (!profile) return false
  notePost(services, item.id)
  try {
    await post(services, event, profile)
  } catch (failure) {
    if (!saysAlreadyThere(failure) || !wasPostedBefore(services, item.id)) throw failure
    services.messagingService.hideMessages('error')
    const edit = asEdit(event) as PatientEvent
    await post(services, edit, (await read()) ?? profile).catch(async refusal => {
      if (failureStatus(refusal) === 404) throw failure
      if (!mayBeStored(refusal)) await services.eventQueue.remember(item, { data: edit })
      throw refusal
    })
  }
  return true
}

/** An earlier post of this new patient did arrive. */
function saysAlreadyThere(failure: unknown): boolean {
  if (!(failure instanceof HttpFailure) || failure.status !== 400) return false
  const { detail } = (failure.data as { readonly error?: { readonly detail?: unknown } } | null)?.error ?? {}
  return String(detail).includes('org.hibernate.NonUniqueObjectException')
}

function post({ http }: PushServices, event: PatientEvent, profile: PatientProfile): Promise<unknown> {
  const { preferredName: _, preferredAddress: __, ...person } = profile.patient.person
  const isNew = !event.url.includes(event.patientUuid)
  const patient = isNew ? { ...profile.patient, person } : profile.patient
  return http.post(event.url, { ...profile, patient, relationships: [] }, { ...AS_JSON, patience: PATIENCE })
}
