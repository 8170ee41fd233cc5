import {
  RegistrationEncounterConfig,
  type VisitTypeMapping,
} from '../../../domain/registration/registrationEncounterConfig'
import type { EncounterTransaction } from '../../../records/encounter'
import { type StoreChoice, storeOf } from '../../store/storeOf'

type Types = Pick<RegistrationEncounterConfig, 'visitTypes'>

/**
 * What is recorded on a device may name a type of visits that this hospital doesn't have, and the server would refuse the
 * whole encounter for ever. Then it gets the usual type of its location, or else the first that there is.
 */
export async function withKnownVisitType(
  services: StoreChoice,
  encounter: EncounterTransaction,
): Promise<EncounterTransaction> {
  // Of a visit that the server has, it knows the type, and may have retired it since.
  if (encounter.visitUuid || !encounter.visitType) return encounter
  const store = storeOf(services)
  const { visitTypes = {} } = (await store.getReferenceData<Types>('RegistrationConcepts'))?.data ?? {}
  const [first] = Object.keys(visitTypes)
  if (!first || encounter.visitType in visitTypes) return encounter
  const config = new RegistrationEncounterConfig()
  const mapping = await store.getReferenceData<VisitTypeMapping>('LoginLocationToVisitTypeMapping')
  config.loginLocationToVisitTypeMap = mapping?.data ?? {}
  return { ...encounter, visitType: config.getDefaultVisitType(String(encounter.locationUuid)) ?? first }
}
