import type { Consultation } from '../../../common/domain/consultation/consultation'
import { holdsValue } from '../../../common/domain/merge/observations/observationContent'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { InvestigationsSelectorController } from './investigationsSelectorController'
import type { Selectable } from './selectable'
import { labTestsProvider, otherTestsProvider } from './testsProviders'

const LABORATORY = {
  name: 'CLINICAL_INVESTIGATIONS_LABORATORY_KEY',
  testsProvider: labTestsProvider,
  filterColumn: 'sample',
  filterHeader: 'CLINICAL_INVESTIGATIONS_SAMPLE_KEY',
  categoryColumn: 'department',
} as const
const OTHER = {
  name: 'CLINICAL_INVESTIGATIONS_OTHER_KEY',
  testsProvider: otherTestsProvider,
  filterColumn: 'type',
  filterHeader: 'CLINICAL_INVESTIGATIONS_TYPE_KEY',
  categoryColumn: 'category',
} as const

type InvestigationTab = typeof LABORATORY | typeof OTHER

/** The board that offers tests by sample and department, with the note for the laboratory. */
export class InvestigationController {
  readonly tabs: readonly InvestigationTab[] = [LABORATORY, OTHER]
  activeTab: InvestigationTab = LABORATORY
  readonly picker: Load<InvestigationsSelectorController>
  readonly consultation: Consultation
  private isNoteOpen: boolean

  constructor(
    private readonly services: ClinicalServices,
    { consultation }: BoardInputs,
  ) {
    this.consultation = consultation
    this.isNoteOpen = consultation.labOrderNotes.some(({ value, voided }) => holdsValue(value) && !voided)
    this.picker = new Load(
      () => this.buildPicker(this.activeTab),
      picker => !picker.hasTests(),
    )
    model(this, { services: false })
  }

  start(): void {
    void this.picker.run()
  }

  get takesNote(): boolean {
    return this.activeTab === LABORATORY
  }

  get noteState(): boolean {
    return this.isNoteOpen && this.isValidInvestigation()
  }

  async activateTab(tab: InvestigationTab): Promise<void> {
    if (tab === this.activeTab) return
    this.activeTab = tab
    await this.picker.run()
  }

  isValidInvestigation(): boolean {
    return this.consultation.hasTests
  }

  isRetrospectiveMode(): boolean {
    return Boolean(this.services.retrospectiveEntryService.getRetrospectiveDate())
  }

  toggleNote(): void {
    this.isNoteOpen = !this.isNoteOpen
  }

  onNoteChanged(text: string, note = this.consultation.labOrderNote): void {
    note.write(text)
    this.consultation.markEdited()
  }

  toggle(selectable: Selectable): void {
    selectable.toggle()
    this.consultation.followTests()
    const hasTests = this.isValidInvestigation()
    if (this.consultation.labOrderNote.uuid || !hasTests) this.isNoteOpen = hasTests
  }

  private async buildPicker(tab: InvestigationTab) {
    const { orderTypes } = this.services.configurations.encounterConfig()
    const tests = await tab.testsProvider(this.services).getTests()
    return new InvestigationsSelectorController(tests, tab, this.consultation.orders, orderTypes)
  }
}
