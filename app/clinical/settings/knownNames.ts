import { among, type Known } from '../../common/appFramework/settings/settingNames'
import { isAddressField } from '../../common/patient/addressFields'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import type { ClinicalServices } from '../clinicalServices'

/** What the settings of the page may name, of the reference data that it has loaded. */
export function loadedNames({ configurations, orderTypeService }: ClinicalServices): Known {
  const { personAttributeTypes } = configurations.patientConfig()
  const visitTypes = configurations.encounterConfig().getVisitTypes()
  return {
    'address field': isAddressField,
    'order type': among(orderTypeService.orderTypes.map(({ display }) => display)),
    'person attribute': among(personAttributeTypes?.map(({ name }) => name)),
    'visit type': among(visitTypes.map(({ name }) => name)),
  }
}

/** What has to be asked for. */
export async function namesToAskFor(services: ClinicalServices): Promise<Known> {
  const { commonNames, configurations, knownConcepts } = services
  await configurations
    .load(['identifierTypesConfig'])
    .catch(failure => diagnosticLog('The kinds of numbers could not be looked up', failure))
  const kinds = configurations.identifierTypesConfig()?.map(({ name }) => name)
  return { ...commonNames.known, ...knownConcepts.names, 'kind of number': among(kinds) }
}
