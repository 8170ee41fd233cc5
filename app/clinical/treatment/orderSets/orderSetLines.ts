import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import type { ConceptNames } from '../../../common/page/http/conceptNames'
import type { OrderSetMember, OrderSetRecord, OrderSetService } from '../../../common/strategies/shared/orderSetService'

export interface OrderTemplate {
  readonly drug?: object
  readonly dosingInstructions?: {
    readonly dose?: number
    readonly doseUnits?: string
    readonly dosingRule?: string
    readonly frequency?: string
    readonly route?: string
  }
  /** Here the name of a dosing instruction, not JSON. */
  readonly administrationInstructions?: string
  readonly additionalInstructions?: string
}

interface Services {
  readonly conceptNames: Pick<ConceptNames, 'wordsFor'>
  readonly orderSetService: OrderSetService
}

/** Read from the member's text each time, so that a calculated dose never becomes the base of the next calculation. */
async function templateFor(
  { conceptNames, orderSetService: service }: Services,
  patientUuid: string,
  orderSetName: string,
  member: OrderSetMember,
) {
  const { drug, ...template }: OrderTemplate = JSON.parse(member.orderTemplate)
  const { dose: baseDose, doseUnits, dosingRule, frequency, route } = template.dosingInstructions ?? {}
  const concept = { name: member.concept.display, uuid: member.concept.uuid }
  const request = { patientUuid, drugName: concept.name, baseDose, doseUnit: doseUnits, orderSetName, dosingRule }
  const { dose, doseUnit } = await service.getCalculatedDose(request)
  const names = [doseUnit, frequency, route, template.administrationInstructions]
  const words = await conceptNames.wordsFor(names.filter(name => name !== undefined))
  const [unit, often, way, administrationInstructions] = names.map(name => words.get(name ?? '') ?? name)
  return {
    ...template,
    concept,
    drug: drug && Object.keys(drug).length ? drug : undefined,
    dosingInstructions: { ...template.dosingInstructions, dose, doseUnits: unit, frequency: often, route: way },
    administrationInstructions,
  }
}

/** The members of an order set, with their doses for this patient. */
export const templatesFor = (services: Services, patientUuid: string, set: OrderSetRecord): Promise<OrderTemplate[]> =>
  Promise.all(set.orderSetMembers.map(member => templateFor(services, patientUuid, set.name, member)))

export function createDrugOrderViewModel(template: OrderTemplate, config: TreatmentConfig, start: Date | null) {
  const line = DrugOrderViewModel.createFromContract(template, config)
  line.savedOrder = undefined
  line.effectiveStartDate = start ?? line.encounterDate
  line.instructions = template.administrationInstructions
  line.additionalInstructions = template.additionalInstructions
  line.include = true
  if (!line.durationUnit) line.calculateDurationUnit()
  line.durationUnit ??= config.inputOptionsConfig.defaultDurationUnit ?? config.durationUnits[0]?.name
  line.calculateQuantityAndUnit()
  line.quantity ||= 0
  line.renewEnd()
  return line
}
