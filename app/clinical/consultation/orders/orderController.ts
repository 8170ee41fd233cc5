import type { Consultation } from '../../../common/domain/consultation/consultation'
import { orderTest, type TestOrder, withdrawTest } from '../../../common/domain/consultation/testOrder'
import { Order } from '../../../common/domain/orders/order'
import { model } from '../../../common/page/model'
import { compareValues } from '../../../common/util/compareValues'
import { holds } from '../../../common/util/text/text'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { OrderNotes } from './orderNotes'
import { nameOf, type Orderable, type Orderables } from './ordersTabInitialization'

const RADIOLOGY = 'Radiology'

const membersOf = (set: Orderable | undefined) => set?.setMembers ?? []

export class OrderTab {
  readonly name: string
  readonly categories: readonly Orderable[]
  readonly tests: ReadonlyMap<string, Orderable>
  leftCategory: Orderable | undefined

  constructor(concept: Orderable) {
    this.name = nameOf(concept)
    this.categories = membersOf(concept)
    this.tests = new Map(this.categories.flatMap(membersOf).map(test => [test.uuid, test]))
    this.leftCategory = this.categories[0]
    model(this)
  }
}

/** The board on which tests, panels and examinations are ordered and withdrawn. */
export class OrderController {
  readonly tabs: readonly OrderTab[]
  activeTab: OrderTab | undefined
  searchText = ''
  /** There while the dialog for a note is open. */
  notes: OrderNotes | undefined = undefined
  private readonly allOrderables: Orderables
  private readonly consultation: Consultation
  private readonly radiologyOptions: readonly string[]

  constructor(
    private readonly services: ClinicalServices,
    { allOrderables, consultation }: BoardInputs & { readonly allOrderables: Orderables },
  ) {
    const options = services.clinicalAppConfigService.value<string[]>('enableRadiologyOrderOptions') ?? []
    this.radiologyOptions = options.map(option => option.toLowerCase())
    this.allOrderables = allOrderables
    this.consultation = consultation
    this.tabs = Object.values(allOrderables).map(concept => new OrderTab(concept))
    this.activeTab = this.tabs[0]
    model(this, { services: false, allOrderables: false })
  }

  /** The orders of the open tab. */
  get selectedOrders(): TestOrder[] {
    return this.consultation.orders.filter(({ concept, voided }) => !voided && this.activeTab?.tests.has(concept.uuid))
  }

  /** The tests of the chosen category that the search lets through, by their class. */
  get groups() {
    const category = this.activeTab?.leftCategory
    const found = membersOf(category).filter(({ names }) => names?.some(({ name }) => holds(name, this.searchText)))
    return this.getConceptClassesInSet(category)
      .map(group => ({ ...group, tests: found.filter(({ conceptClass }) => conceptClass?.name === group.name) }))
      .filter(({ tests }) => tests.length > 0)
  }

  getConceptClassesInSet(conceptSet: Orderable | undefined) {
    const classes = new Map(membersOf(conceptSet).map(({ conceptClass }) => [conceptClass?.uuid, conceptClass]))
    return [...classes.values()]
      .map(conceptClass => ({ name: conceptClass?.name, description: conceptClass?.description }))
      .sort((one, other) => compareValues(one.name ?? '', other.name ?? ''))
  }

  getOrderTemplate(templateName: string): Orderable | undefined {
    return this.allOrderables[`'${templateName}'`]
  }

  activateTab(tab: OrderTab): void {
    this.activeTab = tab === this.activeTab ? undefined : tab
  }

  showLeftCategoryTests(category: Orderable): void {
    if (this.activeTab) this.activeTab.leftCategory = category
  }

  search(text: string): void {
    this.searchText = text
  }

  isActiveOrderPresent({ uuid }: { readonly uuid: string }): boolean {
    return this.ordered.has(uuid) || this.inOrderedPanels.has(uuid)
  }

  isTestIndirectlyPresent({ uuid }: { readonly uuid: string }): boolean {
    return this.inOrderedPanels.has(uuid)
  }

  /** A panel takes the place of its tests, and they don't come back when it is withdrawn. */
  toggleOrderSelection(test: Orderable): void {
    const { orders } = this.consultation
    this.searchText = ''
    if (this.isActiveOrderPresent(test)) withdrawTest(orders, test.uuid)
    else {
      orderTest(orders, Order.create(test))
      for (const member of membersOf(test)) withdrawTest(orders, member.uuid)
    }
    this.consultation.followTests()
  }

  handleOrderClick({ concept }: TestOrder): void {
    const test = this.activeTab?.tests.get(concept.uuid)
    if (test) this.toggleOrderSelection(test)
  }

  setUrgent(order: TestOrder, isUrgent: boolean): void {
    order.isUrgent = isUrgent
    this.consultation.markEdited()
  }

  openNotesPopup(order: TestOrder): void {
    this.notes = new OrderNotes(order)
  }

  appendPrintNotes(): void {
    this.notes?.appendPrintNotes(this.services.$zanvikTranslate.translate('CLINICAL_ORDER_RADIOLOGY_NEED_PRINT'))
  }

  keepNotes(): void {
    this.notes?.order.setNote(this.notes.text)
    if (this.notes?.order.hasBeenModified) this.consultation.markEdited()
    this.closePopup()
  }

  closePopup(): void {
    this.notes = undefined
  }

  isUrgent(): boolean {
    return this.offers('urgent')
  }

  isPrintShown(isOrderSaved: boolean): boolean {
    return this.offers('needsprint') && !isOrderSaved
  }

  isRetrospectiveMode(): boolean {
    return Boolean(this.services.retrospectiveEntryService.getRetrospectiveDate())
  }

  private offers(option: string): boolean {
    return this.activeTab?.name === RADIOLOGY && this.radiologyOptions.includes(option)
  }

  private get ordered(): ReadonlySet<string> {
    return new Set(this.consultation.orders.filter(order => order.isStanding).map(({ concept }) => concept.uuid))
  }

  private get inOrderedPanels(): ReadonlySet<string> {
    const panels = [...this.ordered].flatMap(uuid => this.tabs.map(({ tests }) => tests.get(uuid)))
    return new Set(panels.flatMap(membersOf).map(({ uuid }) => uuid))
  }
}
