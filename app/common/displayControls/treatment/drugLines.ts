import { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { OTHER_ACTIVE } from '../../domain/orders/drugs/savedOrders'
import type { TreatmentDomainService } from '../../strategies/domainServices'
import type { DrugServices } from '../../strategies/shared/drugServices'
import type { Uses } from '../frame/services'

export type DrugSources = Uses<'treatmentService'> & Pick<DrugServices, 'treatmentConfig'>

/** The drug orders of some visits, and those of other visits that are still active. */
export async function prescribedLines(
  { treatmentConfig, treatmentService }: DrugSources,
  ...query: Parameters<TreatmentDomainService['getPrescribedAndActiveDrugOrders']>
) {
  const [config, { data }] = await Promise.all([
    treatmentConfig(),
    treatmentService.getPrescribedAndActiveDrugOrders(...query),
  ])
  const lists: Readonly<Record<string, readonly object[] | undefined>> = data
  const linesOf = (name: string) => (lists[name] ?? []).map(order => DrugOrderViewModel.forDisplay(order, config))
  return { ofVisits: linesOf('visitDrugOrders'), otherActive: linesOf(OTHER_ACTIVE) }
}
