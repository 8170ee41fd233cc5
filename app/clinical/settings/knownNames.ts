/*
 * Supplies the names that settings of the clinical page may use. One part answers at once from
 * reference data that the page holds already; the other loads the kinds of numbers and adds
 * lookups that may ask the server when a name is checked. Units, routes and frequencies are sought
 * among the concepts first, then in the lists for drug orders.
 */
import { among, type Known } from '../../common/appFramework/settings/settingNames'
import type { TreatmentSettings } from '../../common/domain/orders/drugs/treatmentConfig'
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

type OrderList = 'dispensingUnits' | 'doseUnits' | 'durationUnits' | 'frequencies' | 'routes'

/** What an order says of its drug is a concept, or in one of the server's lists. These are read only for want of one. */
function namesInOrders({ knownConcepts, treatmentService }: ClinicalServices): Known {
  const read = () =>
    treatmentService.getConfig().catch(failure => diagnosticLog('The lists of drug orders are missing', failure))
  // Shared by the five lookups below. The promise is kept, not its result, so that names checked
  // at the same time wait for one request.
  let reading: ReturnType<typeof read> | undefined
  const conceptOrIn =
    (...lists: readonly OrderList[]) =>
    async (name: string) => {
      const isConcept = await knownConcepts.hasSpelt(name)
      // Only a plain `false` leads on to the lists; every other answer is handed back as it is.
      if (isConcept !== false) return isConcept
      reading ??= read()
      const all: TreatmentSettings = (await reading)?.data ?? {}
      return among(lists.flatMap(list => all[list]?.map(each => each.name) ?? []))(name)
    }
  return {
    'dispensing unit': conceptOrIn('dispensingUnits', 'doseUnits'),
    'dose unit': conceptOrIn('doseUnits'),
    'duration unit': conceptOrIn('durationUnits'),
    frequency: conceptOrIn('frequencies'),
    route: conceptOrIn('routes'),
  }
}

/** What has to be asked for. */
export async function namesToAskFor(services: ClinicalServices): Promise<Known> {
  const { commonNames, configurations, knownConcepts } = services
  // Has to be over before the kinds are read below. A failure is logged, and the other names are
  // still returned.
  await configurations
    .load(['identifierTypesConfig'])
    .catch(failure => diagnosticLog('The kinds of numbers could not be looked up', failure))
  const kinds = configurations.identifierTypesConfig()?.map(({ name }) => name)
  return { ...commonNames.known, ...knownConcepts.names, ...namesInOrders(services), 'kind of number': among(kinds) }
}
