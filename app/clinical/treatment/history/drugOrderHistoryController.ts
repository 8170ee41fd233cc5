import { holdsPrivilege } from '../../../common/auth/privileges'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { AttributeType } from '../../../common/domain/orders/drugs/treatmentConfig'
import type { VisitHistory } from '../../../common/domain/visits/visitHistory'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import { known } from '../../../common/util/calls/notOnDevice'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'
import { groupBy } from '../../../common/util/groupBy'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import { ClinicalConstants } from '../../constants'
import { stoppedAndOrdered } from '../saveTreatment'
import type { TreatmentTab } from '../treatmentTab'
import { recentOrders } from './drugOrderHistoryHelper'
import { objectionTo } from './objections'
import { ordersToRefill } from './ordersToRefill'

type Services = Pick<ClinicalServices, 'navigation' | 'offlineService' | 'session' | 'treatmentService'>

export interface DrugOrderGroup {
  readonly key: string
  /** Absent in the group of recent orders. */
  readonly visitStartDate?: Date
  readonly isCurrentVisit?: boolean
  readonly drugOrders: readonly Line[]
}

const RECENT = 'recent'
const USUAL_VISITS = 3

const secondOf = (moment: DateValue) => Math.floor(Number(DateUtil.parse(moment)) / 1000)
const attributeOf = (order: Line, name: string) => order.orderAttributes.find(attribute => attribute.name === name)

/** What matters now, and the prescriptions of the last visits. The first stands even when the visits can't be read. */
export class DrugOrderHistoryController {
  readonly visits = new Load(() => this.readVisits())
  private selected = RECENT
  /** None on a device, which never learns what has been noted. */
  readonly orderAttributes: readonly AttributeType[]

  constructor(
    private readonly services: Services,
    readonly tab: TreatmentTab,
    private readonly visitHistory: VisitHistory,
  ) {
    const mayNote = holdsPrivilege(services.session.currentUser?.privileges ?? [], ClinicalConstants.dispensePrivilege)
    this.orderAttributes = mayNote && !services.offlineService.isOfflineApp() ? tab.config.orderAttributes : []
    model(this, { services: false, tab: false, visitHistory: false, orderAttributes: false })
  }

  start(): void {
    void this.visits.run()
  }

  get drugOrderGroups(): readonly DrugOrderGroup[] {
    const { numberOfVisits, showOnlyActive } = this.tab.config.drugOrderHistoryConfig
    const visits = this.visits.value ?? []
    const previous = visits[visits.findIndex(({ isCurrentVisit }) => isCurrentVisit) + 1]?.drugOrders ?? []
    const recent = { key: RECENT, drugOrders: recentOrders(this.tab.saved, showOnlyActive ? [] : previous) }
    return numberOfVisits === 0 ? [recent] : [recent, ...visits]
  }

  get group(): DrugOrderGroup {
    return this.drugOrderGroups.find(({ key }) => key === this.selected) ?? { key: RECENT, drugOrders: [] }
  }

  /** What "Refill All" refills of the list that is shown. Drugs whose stop was refused are decided one by one. */
  get refillable(): readonly Line[] {
    const { saved, consultation } = this.tab
    const known = new Set([...saved, ...(this.visits.value ?? []).flatMap(({ drugOrders }) => drugOrders)])
    return ordersToRefill(this.group.drugOrders, [...known]).filter(
      order =>
        !objectionTo('refill', order, this.tab) &&
        !this.tab.hasRefusedStop(order) &&
        !stoppedAndOrdered(consultation, [order]).length,
    )
  }

  select(key: string): void {
    this.selected = key
  }

  isSet(order: Line, name: string): boolean {
    return attributeOf(order, name)?.value === true
  }

  /** What has been saved stays. */
  shouldBeDisabled(order: Line, name: string): boolean {
    return order.isBeingEdited || !order.isActive() || Boolean(attributeOf(order, name)?.obsUuid)
  }

  updateOrderAttribute(order: Line, name: string, value = !this.isSet(order, name)): void {
    const { consultation } = this.tab
    if (!order.uuid || this.shouldBeDisabled(order, name)) return
    order.orderAttributes = order.orderAttributes.map(one => (one.name === name ? { ...one, value } : one))
    const changed = consultation.drugOrdersWithUpdatedOrderAttributes
    consultation.drugOrdersWithUpdatedOrderAttributes = { ...changed, [order.uuid]: order }
    consultation.markEdited()
  }

  canUpdateAtLeastOneOrderAttributeOfName(name: string): boolean {
    return this.group.drugOrders.some(order => !this.shouldBeDisabled(order, name))
  }

  allOrderAttributesOfNameSet(name: string): boolean {
    const counted = this.group.drugOrders.filter(
      order => this.isSet(order, name) || !this.shouldBeDisabled(order, name),
    )
    return counted.length > 0 && counted.every(order => this.isSet(order, name))
  }

  updateAllOrderAttributesByName(name: string): void {
    const value = !this.allOrderAttributesOfNameSet(name)
    for (const order of this.group.drugOrders) this.updateOrderAttribute(order, name, value)
  }

  private async readVisits(): Promise<DrugOrderGroup[]> {
    const { navigation, treatmentService } = this.services
    const { dateEnrolled, dateCompleted }: Partial<ClinicalParameters> = navigation.parameters
    const { config, patient } = this.tab
    const count = config.drugOrderHistoryConfig.numberOfVisits || USUAL_VISITS
    const orders = await treatmentService.getPrescribedDrugOrders(
      patient.uuid,
      true,
      count,
      dateEnrolled,
      dateCompleted,
    )
    const byVisit = groupBy(known(orders), ({ visit }) => secondOf((visit as Line['visit'])?.startDateTime))
    return [...byVisit]
      .sort(([a], [b]) => b - a)
      .map(([second, ofVisit]) => ({
        key: String(second),
        visitStartDate: new Date(second * 1000),
        isCurrentVisit: second === secondOf(this.visitHistory.activeVisit?.startDatetime),
        drugOrders: ofVisit.map(order => this.tab.lineOf(order)),
      }))
  }
}
