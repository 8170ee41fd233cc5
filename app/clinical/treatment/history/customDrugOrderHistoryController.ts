import { isUnknownConcept } from '../../../common/displayControls/frame/unknownConcepts'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { isSameOrder } from '../../../common/domain/orders/drugs/identity'
import { sortDrugOrdersInChronologicalOrder } from '../../../common/domain/orders/drugs/sorting'
import type { SectionConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import { HttpFailure, isWithoutAnswer } from '../../../common/page/http/http'
import { Load } from '../../../common/page/load/load'
import { stayUntilSaved } from '../../../common/page/routing/stayUntilSaved'
import { placeOf } from '../../../common/util/settingPlaces'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import type { TreatmentTab } from '../treatmentTab'
import type { SavedOrderActions } from './savedOrderActions'

type Services = Pick<
  ClinicalServices,
  'conceptSetService' | 'configFaults' | 'messagingService' | 'navigation' | 'router' | 'spinner' | 'treatmentService'
>

interface Section {
  readonly name: string
  readonly config: SectionConfig
  readonly orders: Load<Line[]>
}

/** The history as tables that the tab's configuration puts together. */
export class CustomDrugOrderHistoryController {
  readonly sections: readonly Section[]

  constructor(
    private readonly services: Services,
    private readonly tab: TreatmentTab,
    private readonly actions: SavedOrderActions,
  ) {
    this.sections = Object.entries(tab.config.drugOrderHistoryConfig.sections ?? {}).map(([name, config]) => ({
      name,
      config,
      orders: new Load(() => this.read(config)),
    }))
  }

  start(): void {
    void this.load()
  }

  /** Voids the order at the server, at once and without a save. */
  async remove(order: Line): Promise<void> {
    const { messagingService, router, spinner, treatmentService } = this.services
    messagingService.hideMessages('error')
    try {
      await spinner.forAjaxPromise(stayUntilSaved(router, () => treatmentService.voidDrugOrder(order)))
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      if (isWithoutAnswer(failure)) messagingService.showMessage('error', 'MEDICATION_NOT_VOIDED_KEY')
      return
    }
    this.actions.forget(order)
    await this.load()
  }

  private load(): Promise<unknown> {
    return Promise.all(this.sections.map(({ orders }) => orders.run()))
  }

  /** A section of active orders also lists, at its end, every drug that this consultation stops. */
  private async read(config: SectionConfig): Promise<Line[]> {
    const { includeConceptSet, excludeConceptSet, active } = config
    const { navigation, treatmentService } = this.services
    const { enrollment }: Partial<ClinicalParameters> = navigation.parameters
    const { consultation, patient } = this.tab
    const orders = await treatmentService.getAllDrugOrdersFor(
      patient.uuid,
      includeConceptSet,
      excludeConceptSet,
      active,
      enrollment,
    )
    if (!orders.length && includeConceptSet && (await isUnknownConcept(this.services, includeConceptSet)))
      this.services.configFaults.refuse(
        `There is no concept "${includeConceptSet}"`,
        `${placeOf(config) ?? 'clinical/medication.json'}.includeConceptSet`,
      )
    const lines = sortDrugOrdersInChronologicalOrder(orders.map(order => this.tab.lineOf(order)))
    const marked = active ? consultation.discontinuedDrugs : []
    return [...lines.filter(line => !marked.some(one => isSameOrder(one, line))), ...marked]
  }
}
