/*
 * Loads a patient's drug orders and turns them into sections of merged treatments, one for each
 * visit start and a last one for orders of other visits that are still active. `fetch` works from
 * the settings and the enrolment's dates, and `scheduleOf` adds the drug chart when the settings
 * ask for it and the visit is an admission. The getters work out from the same settings and inputs
 * whether the control has anything to show, so they need no loaded data.
 */
import type { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { VisitDrugOrder } from '../../domain/orders/drugs/visitDrugOrder'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import type { VisitSummary } from '../../uiHelper/display/visitSummary'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import type { Heading } from '../frame/ControlCard'
import { enrolmentDates, type Uses } from '../frame/services'
import { type DrugSources, prescribedLines } from './drugLines'
import { mergeContinuousTreatments, type Treatment } from './mergeContinuousTreatments'

export interface TreatmentSettings extends Titled {
  readonly patientUuid: string
  readonly numberOfVisits?: number
  readonly visitUuids?: readonly string[]
  readonly showOtherActive?: boolean
  readonly showListView?: boolean
  readonly showFlowSheet?: boolean
  readonly showRoute?: boolean
  readonly showDrugForm?: boolean
  readonly showDetailsButton?: boolean
  readonly showProvider?: boolean
}

export interface TreatmentSection {
  /** Null for the orders of other visits that are still active. */
  readonly visit: { readonly startDateTime?: DateValue } | null
  readonly treatments: readonly Treatment[]
}

const DEFAULTS = { numberOfVisits: 1, visitUuids: [], showListView: true, showProvider: true }

export class TreatmentController {
  /**
   * Whether it counts as empty depends on the sections alone, not on the schedule.
   */
  readonly treatments = new Load(
    () => this.fetch(),
    ({ sections }) => !sections.length,
  )

  constructor(
    private readonly services: DrugSources & Uses<'appService' | 'navigation' | 'offlineService'>,
    readonly inputs: Heading & { readonly params: TreatmentSettings; readonly visitSummary?: VisitSummary | null },
  ) {}

  get settings(): TreatmentSettings {
    // The given settings win, even a key that is present with the value `undefined`, which would
    // replace its default.
    return { ...DEFAULTS, ...this.inputs.params }
  }

  get isOfOneVisit(): boolean {
    const { numberOfVisits, visitUuids } = this.settings
    // Named visits decide before the number does, whatever `numberOfVisits` says.
    return Boolean(visitUuids?.length) || numberOfVisits === 1
  }

  /** A device doesn't know who is admitted. That is worth saying where the chart is all that was asked for. */
  get lacksChart(): boolean {
    const { showFlowSheet, showListView } = this.settings
    return Boolean(showFlowSheet) && !showListView && this.services.offlineService.isOfflineApp()
  }

  /** Only a stay in hospital has a chart, so where nothing else was asked for, other visits have no treatments here. */
  get isOfNoUse(): boolean {
    const { showFlowSheet, showListView } = this.settings
    return !showListView && !this.lacksChart && !(showFlowSheet && this.inputs.visitSummary?.isAdmitted())
  }

  private async fetch() {
    const { patientUuid, numberOfVisits, showOtherActive, visitUuids } = this.settings
    const dates = enrolmentDates(this.services)
    const { startDate, endDate } = dates ?? {}
    // One of the two dates is enough to leave out the drugs of other visits.
    const withOthers = startDate || endDate ? false : showOtherActive
    const { ofVisits, otherActive } = await prescribedLines(
      this.services,
      patientUuid,
      numberOfVisits,
      withOthers,
      visitUuids,
      startDate,
      endDate,
      Boolean(dates),
    )
    // Orders are grouped by the visit's start as text, and those without a start share one
    // section. Merging happens within a group, so orders that continue each other across two
    // visits stay separate lines.
    const sections: TreatmentSection[] = [
      ...groupBy(ofVisits, ({ visit }) => String(visit?.startDateTime)).values(),
    ].map(orders => ({ visit: orders[0]?.visit ?? {}, treatments: mergeContinuousTreatments(orders) }))
    if (otherActive.length) sections.push({ visit: null, treatments: mergeContinuousTreatments(otherActive) })
    return { sections, schedule: this.scheduleOf(ofVisits) }
  }

  /** The drug chart of an admitted patient's visit. */
  private scheduleOf(orders: readonly DrugOrderViewModel[]) {
    const { visitSummary: visit } = this.inputs
    if (!this.settings.showFlowSheet || !visit?.isAdmitted()) return undefined
    // A stay without a stop date is charted up to the present moment.
    return VisitDrugOrder.createFromDrugOrders(orders, visit.startDateTime, visit.stopDateTime || DateUtil.now())
      .ipdDrugSchedule
  }
}
