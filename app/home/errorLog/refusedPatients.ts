import { identifierText } from '../../common/domain/patient/identifierText'
import type { PushEvent } from '../../common/offline/queue/pushEvent'
import { storeOf } from '../../common/offline/store/storeOf'
import type { HomeServices } from '../homeServices'

export interface RefusedPatient {
  readonly uuid: string
  /** Empty for one who is no longer on the device, as when somebody else has voided the patient before the save. */
  readonly name: string
  /** Many may have the same name. */
  readonly identifier?: string | null
  /** Where what was refused can be looked at and changed. */
  readonly address: string
}

type Services = Pick<HomeServices, 'androidDbService' | 'eventQueue' | 'offlineDbService' | 'offlineService'>

const pageOf = (event: PushEvent, uuid: string) =>
  event.type === 'encounter'
    ? `../clinical/index.html#/default/patient/${uuid}/dashboard`
    : `../registration/index.html#/patient/${uuid}`

export interface Refused {
  readonly patients: readonly RefusedPatient[]
  /** There are more in the database of another login location, where alone they can be seen and settled. */
  readonly isMoreElsewhere: boolean
}

/**
 * Of whom the server has refused a record, in the patient database of this login. Where it has refused the patients
 * themselves, nothing else of theirs can arrive before that is settled.
 */
export async function refusedPatients(services: Services): Promise<Refused> {
  const store = storeOf(services)
  const refused = await services.eventQueue.getRefused()
  const here = refused.filter(({ dbName }) => dbName === store.getCurrentDbName())
  const patients = new Map<string, RefusedPatient>()
  for (const event of here) {
    const uuid = await patientOf(event, services)
    if (!uuid || (patients.has(uuid) && event.type === 'encounter')) continue
    const patient = (await store.getPatientByUuid(uuid))?.patient
    const { givenName, familyName } = patient?.person.names?.[0] ?? {}
    const name = [givenName, familyName].filter(Boolean).join(' ')
    patients.set(uuid, {
      uuid,
      name,
      identifier: patient && identifierText(patient),
      address: pageOf(event, uuid),
    })
  }
  return { patients: [...patients.values()], isMoreElsewhere: here.length < refused.length }
}

async function patientOf(event: PushEvent, services: Services): Promise<string | undefined> {
  if (event.type === undefined) return event.patientUuid
  if (event.type === 'Error') return undefined
  return (await storeOf(services).getEncounterByEncounterUuid(event.encounterUuid))?.encounter.patientUuid
}
