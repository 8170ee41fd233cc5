import type { GuardVerdict } from '../../common/uiHelper/leaving/contextChangeHandler'
import { CONFLICTING_DRUGS } from '../../common/util/constants/constants'
import type { ClinicalServices } from '../clinicalServices'
import { AddTreatmentController } from './entry/addTreatmentController'
import { CustomDrugOrderHistoryController } from './history/customDrugOrderHistoryController'
import { DrugOrderHistoryController } from './history/drugOrderHistoryController'
import { SavedOrderActions } from './history/savedOrderActions'
import { NewDrugOrdersController } from './newOrders/newDrugOrdersController'
import { OrderSetsController } from './orderSets/orderSetsController'
import { faultIn, overlapping, STOPPED_AND_ORDERED, stoppedAndOrdered } from './saveTreatment'
import { type TreatmentInputs, TreatmentTab } from './treatmentTab'

/** A medication tab: the form and the order sets, the new prescription, and what the patient has had. */
export class TreatmentController {
  readonly tab: TreatmentTab
  readonly entry: AddTreatmentController
  readonly orderSets: OrderSetsController
  readonly newOrders: NewDrugOrdersController
  readonly actions: SavedOrderActions
  readonly history?: DrugOrderHistoryController
  readonly customHistory?: CustomDrugOrderHistoryController

  constructor(
    private readonly services: ClinicalServices,
    inputs: TreatmentInputs,
  ) {
    this.tab = new TreatmentTab(inputs)
    this.entry = new AddTreatmentController(services, this.tab)
    this.orderSets = new OrderSetsController(services, this.tab)
    this.newOrders = new NewDrugOrdersController(services, this.tab)
    this.actions = new SavedOrderActions(services, this.tab, this.entry)
    // A device can't fill custom sections, which would claim that there are no drugs.
    const { view = 'default' } = services.offlineService.isOfflineApp() ? {} : this.tab.config.drugOrderHistoryConfig
    if (view === 'default') this.history = new DrugOrderHistoryController(services, this.tab, inputs.visitHistory)
    if (view === 'custom') this.customHistory = new CustomDrugOrderHistoryController(services, this.tab, this.actions)
  }

  start(): () => void {
    this.tab.attach()
    this.services.contextChangeHandler.add(() => this.contextChange())
    const closeEntry = this.entry.start()
    this.history?.start()
    this.customHistory?.start()
    const closeOrderSets = this.orderSets.start()
    return () => {
      closeOrderSets()
      closeEntry()
    }
  }

  /** Only a line of this tab holds the person here: one of another tab must be put right there. */
  contextChange(): GuardVerdict {
    const { bucket, consultation } = this.tab
    const own = [...bucket.treatments, ...bucket.included]
    const refused = (errorMessage: string) => ({ allow: false, errorMessage })
    if (stoppedAndOrdered(consultation, own).length) return refused(STOPPED_AND_ORDERED)
    if (this.entry.incompleteDrugOrders()) {
      this.entry.formInvalid = true
      return { allow: false }
    }
    if (this.entry.unaddedDrugOrders()) return refused('MEDICATION_NOT_ADDED_KEY')
    // Its set could not be added.
    if (this.orderSets.isDateHalfTyped) {
      this.orderSets.isOpen = true
      return { allow: false }
    }
    if (this.newOrders.isBulkBegun) return refused('MEDICATION_NOT_UPDATED_KEY')
    const fault = faultIn(own, consultation)
    if (fault) return refused(fault)
    return overlapping(consultation).some(line => own.includes(line)) ? refused(CONFLICTING_DRUGS) : { allow: true }
  }
}
