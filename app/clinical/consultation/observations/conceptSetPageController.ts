import type { ObservationPageSection as Section } from '../../../common/conceptSet/sections/observationPageSection'
import type { Consultation } from '../../../common/domain/consultation/consultation'
import type { PatientDisplayRecord } from '../../../common/domain/patient/patientMapper'
import { holds } from '../../../common/util/text/text'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { isShown, TemplateCatalogue } from './templateCatalogue'

/** By the name of their group. A board that is opened again must offer the very sections that the selection holds. */
const catalogues = new WeakMap<Consultation, Map<unknown, TemplateCatalogue>>()

/** The board on which findings are entered in templates and forms. */
export class ConceptSetPageController {
  readonly catalogue: TemplateCatalogue
  readonly consultation: Consultation
  readonly patient: PatientDisplayRecord

  constructor(
    private readonly services: ClinicalServices,
    inputs: BoardInputs,
  ) {
    const { consultation, patientContext } = inputs
    this.consultation = consultation
    this.patient = patientContext.patient
    const { conceptSetGroupName } = services.navigation.parameters
    const groups = catalogues.get(consultation) ?? new Map<unknown, TemplateCatalogue>()
    const [first] = groups.values()
    this.catalogue = groups.get(conceptSetGroupName) ?? new TemplateCatalogue(services, inputs, first)
    catalogues.set(consultation, groups.set(conceptSetGroupName, this.catalogue))
  }

  start(): void {
    this.consultation.preSaveHandler.register('collectObservationsFromConceptSets', () => this.collectObservations())
    void this.load()
  }

  async load(): Promise<void> {
    if (this.catalogue.missing) await this.services.spinner.forAjaxPromise(this.catalogue.complete())
  }

  /** Each label once. */
  filterTemplates(): Section[] {
    const found = this.catalogue.allTemplates.filter(({ label }) => holds(label, this.consultation.searchParameter))
    return found.filter((template, index) => found.findIndex(({ label }) => label === template.label) === index)
  }

  canAdd(template: Section): boolean {
    return template.canAddMore() || !this.selectedAs(template).some(isShown)
  }

  /** A section that was removed is still in the selection, emptied, and comes back in its place. */
  addTemplate(template: Section): void {
    if (!this.canAdd(template)) return
    const { $zanvikTranslate, messagingService } = this.services
    const { selection } = this.catalogue
    const same = this.selectedAs(template)
    const last = same.at(-1)
    const section = same.some(isShown) ? template.clone() : (last ?? template)
    if (section !== last) selection.splice(last ? selection.indexOf(last) + 1 : selection.length, 0, section)
    for (const each of [...same, section]) each.isAdded = true
    section.show()
    section.klass = 'active'
    this.consultation.searchParameter = ''
    const { label } = template
    messagingService.showMessage('info', $zanvikTranslate.translate('CLINICAL_TEMPLATE_ADDED_SUCCESS_KEY', { label }))
  }

  private selectedAs({ label }: Section): Section[] {
    return this.catalogue.selection.filter(section => section.label === label)
  }

  /** What is saved outside the selection isn't sent, and stays as it is. */
  private collectObservations(): void {
    this.consultation.observations = this.catalogue.selection.flatMap(({ observations }) => [...observations])
  }
}
