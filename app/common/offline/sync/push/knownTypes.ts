import {
  RegistrationEncounterConfig,
  type VisitTypeMapping,
} from '../../../domain/registration/registrationEncounterConfig'
import type { EncounterTransaction } from '../../../records/encounter'
import { type StoreChoice, storeOf } from '../../store/storeOf'

type Types = Pick<RegistrationEncounterConfig, 'encounterTypes' | 'visitTypes'>

/**
 * What is recorded on a device names its types, which the hospital may not have, or may have renamed since. The server
 * would refuse the whole encounter for ever. Then it gets the usual type of encounters, and its visit the usual one of
 * its location, or else the first that there is.
 */
export async function withKnownTypes(
  services: StoreChoice,
  encounter: EncounterTransaction,
): Promise<EncounterTransaction> {
  const store = storeOf(services)
  const types = (await store.getReferenceData<Types>('RegistrationConcepts'))?.data
  let { encounterType, visitType } = encounter
  if (isUnknown(encounterType, types?.encounterTypes))
    encounterType = (await store.getReferenceData<string>('DefaultEncounterType'))?.data
  // Of a visit that the server has, it knows the type, and may have retired it since.
  if (!encounter.visitUuid && isUnknown(visitType, types?.visitTypes)) {
    const config = new RegistrationEncounterConfig()
    const mapping = await store.getReferenceData<VisitTypeMapping>('LoginLocationToVisitTypeMapping')
    config.loginLocationToVisitTypeMap = mapping?.data ?? {}
    visitType = config.getDefaultVisitType(String(encounter.locationUuid)) ?? Object.keys(types?.visitTypes ?? {})[0]
  }
  return { ...encounter, encounterType, visitType }
}

const isUnknown = (type: string | null | undefined, types: object = {}) =>
  Boolean(type) && Object.keys(types).length > 0 && !(String(type) in types)
