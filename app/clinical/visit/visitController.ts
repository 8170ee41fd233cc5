import type { VisitHistoryEntry } from '../../common/domain/visits/visitHistory'
import { model } from '../../common/page/model'
import type { ClinicalParameters } from '../clinicalParameters'
import type { ClinicalServices } from '../clinicalServices'
import { moveOn, VISIT } from '../routing'
import type { PatientInputs } from '../start/patientInitialization'
import { addressOf, type VisitSection } from '../tabs/visitTabConfig'
import { visitTabPrint } from './VisitSections'

/** One visit of the patient, a tab at a time. */
export class VisitController {
  readonly visitUuid: string
  /** The tab that the address names is the current one. */
  isReady = false
  isPrintOver = false
  private readonly parameters: Partial<ClinicalParameters>

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: PatientInputs,
  ) {
    this.parameters = services.navigation.parameters
    this.visitUuid = this.parameters.visitUuid ?? ''
    model(this, { services: false, inputs: false })
  }

  start() {
    const { visitConfig } = this.inputs
    const { tab: name, print } = this.parameters
    const named = name ? visitConfig.tabs.find(tab => addressOf(tab) === name) : undefined
    const tab = named ?? visitConfig.getFirstTab() ?? visitConfig.tabs[0]
    if (tab) visitConfig.switchTab(tab)
    this.isReady = true
    if (print) void this.printAndClose()
    return this.services.pageEvents.on('event:printVisitTab', () => void this.print())
  }

  get sections(): readonly VisitSection[] {
    const { visitConfig, patientContext } = this.inputs
    return visitConfig.setVisitUuidsAndPatientUuidToTheSections([this.visitUuid], patientContext.patient.uuid)
  }

  get visitHistoryEntry(): VisitHistoryEntry | undefined {
    return this.neighbour(0)
  }

  /** The server and the tablet give a text, the browser's store a record. */
  get visitType(): string | undefined {
    const type = this.inputs.visitSummary?.visitType as string | { readonly display?: string } | undefined
    return typeof type === 'string' ? type : type?.display
  }

  hasNext = () => this.neighbour(-1) !== undefined
  hasPrevious = () => this.neighbour(1) !== undefined
  next = () => this.loadVisit(this.neighbour(-1)?.uuid)
  previous = () => this.loadVisit(this.neighbour(1)?.uuid)

  /** The tab stays, so that the same things can be compared from visit to visit. */
  loadVisit(visitUuid: string | undefined): void {
    const { currentTab } = this.inputs.visitConfig
    if (visitUuid) moveOn(this.services.navigation, VISIT, { visitUuid, tab: currentTab && addressOf(currentTab) })
  }

  private async printAndClose(): Promise<void> {
    try {
      await this.print(() => window.close())
    } finally {
      this.isPrintOver = true
    }
  }

  private async print(afterPrint?: () => void): Promise<void> {
    // React draws nothing at once while it is starting a screen.
    await Promise.resolve()
    await this.services.printer.printFromScope(visitTabPrint(this), afterPrint)
  }

  /** The history lists the newest first. */
  private neighbour(step: number): VisitHistoryEntry | undefined {
    const { visits } = this.inputs.visitHistory
    const position = visits.findIndex(({ uuid }) => uuid === this.visitUuid)
    return position < 0 ? undefined : visits[position + step]
  }
}
