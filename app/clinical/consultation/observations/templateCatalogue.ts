import type { Extension } from '../../../common/appFramework/extension'
import { CustomRepresentationBuilder } from '../../../common/conceptSet/concepts/customRepresentationBuilder'
import { ConceptSetSection } from '../../../common/conceptSet/sections/conceptSetSection'
import { ObservationForm } from '../../../common/conceptSet/sections/observationForm'
import type { ObservationPageSection as Section } from '../../../common/conceptSet/sections/observationPageSection'
import type { Consultation, TemplateSection } from '../../../common/domain/consultation/consultation'
import { typeOfNewVisit } from '../../../common/domain/consultation/encounterTransactionMapper'
import { valuesOf, withoutVoided } from '../../../common/domain/merge/observations/observationContent'
import { ObservationFilter } from '../../../common/domain/observationFilter'
import type { PatientDisplayRecord } from '../../../common/domain/patient/patientMapper'
import { visitOfTime } from '../../../common/domain/visits/visitOfTime'
import { Load } from '../../../common/page/load/load'
import { list, model } from '../../../common/page/model'
import type { ConceptRecord } from '../../../common/records/metadata'
import { allEnded } from '../../../common/util/calls/allEnded'
import { without } from '../../../common/util/sameRecord'
import { placeOf } from '../../../common/util/settingPlaces'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { storedTemplateOrder } from '../save/templatePreference'

const FIELDS = ['uuid', 'name:(name,display)', 'names:(uuid,conceptNameType,name)']
const TEMPLATES = {
  name: 'All Observation Templates',
  v: `custom:${CustomRepresentationBuilder.build(FIELDS, 'setMembers', 2)}`,
}

export const isShown = (section: Section) => section.isAdded || section.alwaysShow

const valuesIn = ({ observations }: TemplateSection) =>
  withoutVoided(new ObservationFilter().filter(observations)).flatMap(valuesOf)

/** A save gives all sections anew. Copies of one template are then told apart by what they hold. */
function sameAs(earlier: TemplateSection | undefined, sections: readonly Section[]): Section | undefined {
  const copies = sections.filter(({ id }) => id === earlier?.id)
  if (!earlier || copies.length < 2) return copies[0]
  const before = valuesIn(earlier)
  const differences = copies.map(valuesIn).map(now => without(now, before).length + without(before, now).length)
  return copies[differences.indexOf(Math.min(...differences))]
}

/**
 * Until its visit is known, an encounter goes by the one in which the server will save it: the open one, or that of its day
 * if it is dated back. Without any it goes by the one that its save begins.
 */
function visitTypeOf(services: ClinicalServices, { consultation, visitHistory }: BoardInputs) {
  const types = services.configurations.encounterConfig()
  const saved = types.getVisitTypeByUuid(consultation.visitTypeUuid ?? '')
  if (saved) return saved
  const { clinicalAppConfigService: config, retrospectiveEntryService } = services
  const entry = retrospectiveEntryService.getRetrospectiveEntry()
  const { visits } = visitHistory
  const visit = entry ? visitOfTime(visits, entry.encounterDate) : visits.find(each => each.isActive())
  const type = visit
    ? visit.getVisitType()
    : typeOfNewVisit(entry, config.getVisitTypeForRetrospectiveEntries(), config.getDefaultVisitType())
  return types.getVisitTypes().find(({ name }) => name === type)
}

/** The observation templates of one consultation: those that one group offers, and those that are selected. */
export class TemplateCatalogue {
  readonly sets: Load<Section[]>
  readonly forms: Load<ObservationForm[]>
  readonly selection: Section[]
  /** What a template's rule of availability is shown. */
  readonly context: object
  /** The first selection has been made. */
  isReady = false
  /** What is always there is selected only by the group that begins the selection. */
  private readonly beginsSelection: boolean

  private readonly consultation: Consultation
  private readonly patient: PatientDisplayRecord
  private readonly parameters: Partial<ClinicalParameters>

  /** @param other The catalogue of another group, with which this one shares the forms and the selection. */
  constructor(
    private readonly services: ClinicalServices,
    inputs: BoardInputs,
    other?: TemplateCatalogue,
  ) {
    this.consultation = inputs.consultation
    this.patient = inputs.patientContext.patient
    this.parameters = services.navigation.parameters
    this.context = { visitType: visitTypeOf(services, inputs), patient: this.patient }
    this.sets = new Load(() => this.readSets())
    this.forms = other?.forms ?? new Load(() => this.readForms())
    this.selection = other?.selection ?? list()
    this.beginsSelection = this.selection.length === 0
    model(this, { services: false, selection: false })
  }

  get allTemplates(): Section[] {
    return [...(this.sets.value ?? []), ...(this.forms.value ?? [])]
  }

  /** The first of the two lists that could not be read. */
  get missing() {
    return [this.sets, this.forms].find(({ value }) => !value)
  }

  /** Reads what is still missing. A list that fails costs only its own templates. */
  async complete(): Promise<void> {
    const loads = [this.sets, this.forms].filter(({ value }) => !value)
    try {
      await allEnded(loads.map(load => load.run()))
    } finally {
      this.select(loads.flatMap(({ value }): Section[] => value ?? []))
    }
  }

  /** What is always there comes first, then what has saved values, in the order of the last save. */
  private select(sections: readonly Section[]): void {
    const { consultation, selection } = this
    const order = storedTemplateOrder(this.services.offlineService, this.patient.uuid)
    const place = ({ conceptName }: Section) =>
      order.includes(conceptName) ? order.indexOf(conceptName) : order.length
    const fresh = sections.filter(({ id }) => !selection.some(section => section.id === id))
    const standing = fresh.filter(section => this.beginsSelection && (section.isDefault() || section.alwaysShow))
    const used = fresh.filter(({ observations }) => observations.length).sort((a, b) => place(a) - place(b))
    selection.push(...new Set([...standing, ...used]))
    consultation.selectedObsTemplates = selection
    consultation.observationForms = this.forms.value
    this.isReady = true
    const shown = selection.filter(isShown)
    const first = sameAs(consultation.shownLast, shown) ?? shown[0]
    if (!first || selection.some(({ klass }) => klass === 'active')) return
    first.show()
    first.klass = 'active'
  }

  private async readSets(): Promise<Section[]> {
    const { clinicalAppConfigService: config, conceptSetService, scripts } = this.services
    const extensions = config.getAllConceptSetExtensions(this.parameters.conceptSetGroupName ?? '')
    const [{ data }, ofProgram] = await Promise.all([
      conceptSetService.getConcept({ ...TEMPLATES }, true),
      this.templatesOfProgram(),
      extensions.some(({ extensionParams }) => extensionParams?.showIf) && scripts.ready(),
    ])
    const templates = data.results[0]?.setMembers ?? []
    this.tellUnknown(extensions, templates)
    const sections = templates.flatMap(template =>
      this.sectionsOf(
        template,
        extensions.find(each => each.extensionParams?.conceptName === template.name.name) ?? {},
      ),
    )
    if (ofProgram.length) markFor(ofProgram, sections)
    return sections.filter(section => section.isAvailable(this.context))
  }

  private tellUnknown(extensions: readonly Extension[], templates: readonly ConceptRecord[]): void {
    const nameIn = ({ extensionParams }: Extension) => extensionParams?.conceptName
    for (const extension of extensions) {
      const wanted = nameIn(extension)
      const tell = (reason: string) =>
        this.services.configFaults.tell(reason, `${placeOf(extension)}.extensionParams.conceptName`)
      if (wanted && !templates.some(({ name }) => name.name === wanted))
        tell(`"${TEMPLATES.name}" has no member "${wanted}"`)
      else if (wanted && extensions.find(each => nameIn(each) === wanted) !== extension)
        tell(`Another extension has settings for "${wanted}"`)
    }
  }

  /** One for each saved observation of the template, or one that is empty. */
  private sectionsOf(template: ConceptRecord, extension: Extension): ConceptSetSection[] {
    const { services } = this
    const settings = services.conceptSetUiConfigService.getConfig()[template.name.name]
    const saved = this.consultation.savedObservations
      .filter(({ concept, formFieldPath }) => !formFieldPath && concept.uuid === template.uuid)
      .map(observation => [observation])
    return (saved.length ? saved : [[]]).map(
      own => new ConceptSetSection(services, extension, services.session.currentUser, settings, own, template),
    )
  }

  /** Without an answer the templates stay as they are outside any program. */
  private async templatesOfProgram(): Promise<readonly string[]> {
    const { programUuid } = this.parameters
    if (!programUuid) return []
    const answer = await this.services.conceptSetService.getObsTemplatesForProgram(programUuid).catch(() => undefined)
    return answer?.data.results[0]?.mappings?.map(({ uuid }) => uuid) ?? []
  }

  private async readForms(): Promise<ObservationForm[]> {
    const { services } = this
    const { encounter, savedObservations } = this.consultation
    const { data } = await services.formService.getFormList(encounter.encounterUuid)
    return data.map(
      ({ name, uuid, version }) =>
        new ObservationForm(services, uuid, services.session.currentUser, name, version, savedObservations),
    )
  }
}

/** In a program that names its templates, only these are shown at first. */
function markFor(templateUuids: readonly string[], sections: readonly ConceptSetSection[]): void {
  for (const section of sections) {
    section.isAdded = false
    section.alwaysShow = templateUuids.includes(section.uuid ?? '')
  }
}
