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
  /** What the server has said last of each refused record, where it had words for it. */
  readonly reasons: readonly string[]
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
  const here = refused.filter(({ data }) => data.dbName === store.getCurrentDbName())
  const patients = new Map<string, RefusedPatient>()
  for (const { data: event, refusal = [] } of here) {
    const uuid = await patientOf(event, services)
    if (!uuid) continue
    const known = patients.get(uuid)
    const shown = known && event.type === 'encounter' ? known : await lookUp(event, uuid, services)
    patients.set(uuid, { ...shown, reasons: [...new Set([known?.reasons ?? [], refusal].flat())] })
  }
  return { patients: [...patients.values()], isMoreElsewhere: here.length < refused.length }
}

async function lookUp(event: PushEvent, uuid: string, services: Services): Promise<Omit<RefusedPatient, 'reasons'>> {
  const patient = (await storeOf(services).getPatientByUuid(uuid))?.patient
  const { givenName, familyName } = patient?.person.names?.[0] ?? {}
  const name = [givenName, familyName].filter(Boolean).join(' ')
  return { uuid, name, identifier: patient && identifierText(patient), address: pageOf(event, uuid) }
}

async function patientOf(event: PushEvent, services: Services): Promise<string | undefined> {
  if (event.type === undefined) return event.patientUuid
  if (event.type === 'Error') return undefined
  return (await storeOf(services).getEncounterByEncounterUuid(event.encounterUuid))?.encounter.patientUuid
}
