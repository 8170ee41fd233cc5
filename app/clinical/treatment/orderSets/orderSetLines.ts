import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import type { OrderSetMember, OrderSetRecord, OrderSetService } from '../../../common/strategies/shared/orderSetService'

export interface OrderTemplate {
  readonly drug?: object
  readonly dosingInstructions?: { readonly dose?: number; readonly doseUnits?: string; readonly dosingRule?: string }
  /** Here the name of a dosing instruction, not JSON. */
  readonly administrationInstructions?: string
  readonly additionalInstructions?: string
}

/** Read from the member's text each time, so that a calculated dose never becomes the base of the next calculation. */
async function templateFor(
  service: OrderSetService,
  patientUuid: string,
  orderSetName: string,
  member: OrderSetMember,
) {
  const { drug, ...template }: OrderTemplate = JSON.parse(member.orderTemplate)
  const { dose: baseDose, doseUnits, dosingRule } = template.dosingInstructions ?? {}
  const concept = { name: member.concept.display, uuid: member.concept.uuid }
  const request = { patientUuid, drugName: concept.name, baseDose, doseUnit: doseUnits, orderSetName, dosingRule }
  const { dose, doseUnit } = await service.getCalculatedDose(request)
  return {
    ...template,
    concept,
    drug: drug && Object.keys(drug).length ? drug : undefined,
    dosingInstructions: { ...template.dosingInstructions, dose, doseUnits: doseUnit },
  }
}

/** The members of an order set, with their doses for this patient. */
export const templatesFor = (
  service: OrderSetService,
  patientUuid: string,
  set: OrderSetRecord,
): Promise<OrderTemplate[]> =>
  Promise.all(set.orderSetMembers.map(member => templateFor(service, patientUuid, set.name, member)))

export function createDrugOrderViewModel(template: OrderTemplate, config: TreatmentConfig, start: Date | null) {
  const line = DrugOrderViewModel.createFromContract(template, config)
  line.savedOrder = undefined
  line.startOn(start ?? line.encounterDate)
  line.instructions = template.administrationInstructions
  line.additionalInstructions = template.additionalInstructions
  line.include = true
  if (!line.durationUnit) line.calculateDurationUnit()
  line.durationUnit ??= config.inputOptionsConfig.defaultDurationUnit ?? config.durationUnits[0]?.name
  line.calculateQuantityAndUnit()
  line.quantity ||= 0
  line.calculateEffectiveStopDate()
  return line
}
