import type { Extension } from '../../common/appFramework/extension'
import { ConceptSetForm } from '../../common/conceptSet/form/conceptSetForm'
import { ConceptSetSection } from '../../common/conceptSet/sections/conceptSetSection'
import { watchEdits } from '../../common/conceptSet/sections/edits'
import { ObservationForm } from '../../common/conceptSet/sections/observationForm'
import { asRecorded, isStanding, optionsOf, type SectionOptions } from '../../common/conceptSet/sections/sectionValues'
import {
  type ConceptSetTreeNode,
  isDetails,
  isOneOfSeveral,
  isTable,
  membersOf,
  nodesBelow,
} from '../../common/conceptSet/tree/treeNode'
import type { LoadedEncounter } from '../../common/domain/consultation/consultation'
import { ObservationFilter, type ObservationSource, recordOf } from '../../common/domain/observationFilter'
import type { PatientForm } from '../../common/domain/registration/patient'
import { snapshotOf } from '../../common/domain/registration/snapshot'
import { list } from '../../common/page/model'
import type { ObservationRecord } from '../../common/records/encounter'
import type { FormRecord } from '../../common/records/metadata'
import { placeOf } from '../../common/util/settingPlaces'
import { Constants as FormConstants } from '../../components/zanvik-form-controls/src/constants'
import type { FormError } from '../../components/zanvik-form-controls/src/contracts'
import { Constants } from '../constants'
import type { RegistrationServices } from '../registrationServices'
import { inOneSet, inTheirSets } from './oneSection'

export interface VisitSection {
  readonly label: string
  readonly options: SectionOptions
  readonly form: ConceptSetForm | ObservationForm
}

/** The answers of a multi-select field stand beside it as nodes of their own, and the field speaks for them. */
function isMissing(node: ConceptSetTreeNode): boolean {
  if (isTable(node) || node.hide || isOneOfSeveral(node)) return false
  const isField = isDetails(node) || membersOf(node).length === 0
  return isField && node.isRequired() && !node.atLeastOneValueSet()
}

let lastKey = 0

/** The sections of the visit page over one state of the encounter. A save makes the next from its answer. */
export class VisitSheet {
  readonly key = ++lastKey
  /** What was saved of no form, in which each concept set puts its tree in the place of its own observation. */
  private readonly ofSets: ObservationSource[]
  private readonly savedOfNoForm: readonly ObservationRecord[]
  private readonly shownAtFirst: readonly ObservationSource[]
  readonly sections: readonly VisitSection[]
  /** What the implementation's rules see of the patient. */
  readonly patient: { readonly uuid: string }
  private readonly saved: readonly ObservationRecord[]

  constructor(
    private readonly services: RegistrationServices,
    patient: PatientForm,
    readonly encounter: LoadedEncounter,
    storedForms: readonly FormRecord[],
  ) {
    const saved = encounter.observations ?? []
    this.saved = saved
    const extensions = (type: string) =>
      services.settings.descriptor.getExtensions(Constants.observationsConfigId, type)
    this.patient = { ...snapshotOf(patient), uuid: patient.uuid ?? '' }
    this.savedOfNoForm = saved.filter(each => isStanding(each) && !each.formFieldPath)
    this.shownAtFirst = inOneSet(this.savedOfNoForm)
    this.ofSets = list([...this.shownAtFirst])
    this.sections = [
      ...this.conceptSetSections(extensions('config')),
      ...extensions('forms').flatMap(extension => this.formSection(extension, storedForms)),
    ]
  }

  /** What was saved, with the trees of the concept sets as they are filled in. */
  get observations(): readonly ObservationSource[] {
    return [...this.ofSets, ...this.saved.filter(each => isStanding(each) && each.formFieldPath)]
  }

  /**
   * The encounter into which a save goes: where anything of this page was saved. Nothing as long as it has only what others
   * have recorded.
   */
  get origin(): LoadedEncounter | undefined {
    const isSaved = this.trees.some(tree => recordOf(tree).uuid) || this.forms.some(form => form.hasSomeValue())
    return isSaved ? this.encounter : undefined
  }

  /** The concept sets take part in the page's checks from now on, in place of those of the sheet before. */
  async open(): Promise<void> {
    const { patient } = this
    this.services.contextChangeHandler.reset()
    await Promise.all(
      this.sections.map(({ form }) =>
        form instanceof ConceptSetForm ? form.start() : form.open({ patient, validateForm: true }),
      ),
    )
    // Nothing is wrong with a form that nobody has begun.
    for (const form of this.forms) if (!form.hasSomeValue()) form.component?.hideMarks()
  }

  /** Tells of each edit while none is known. Answers what ends that. */
  watch(isKnown: () => boolean, onEdited: () => void): () => void {
    const ends = this.sections.map(({ form }) => watchEdits(form, isKnown, onEdited))
    return () => {
      for (const end of ends) end()
    }
  }

  /** The one thing to say against a save. All checks run, since each marks its own fields. */
  objection(): string | undefined {
    if (this.forms.some(({ component }) => component?.isUploading)) return 'FORM_STILL_UPLOADING_KEY'
    const { allow, errorMessage } = this.services.contextChangeHandler.execute()
    const { takesAllBack } = this
    const incomplete = this.sections.flatMap(({ form }) =>
      form instanceof ConceptSetForm && !takesAllBack && this.lacksValue(form) ? [form] : [],
    )
    for (const form of incomplete) form.markRequiredFields()
    for (const form of this.forms) form.component?.showErrors()
    const stops = ({ message }: FormError) => !(takesAllBack && message === FormConstants.validations.mandatory)
    if (this.formValues().some(({ errors }) => errors?.flat().some(stops)))
      return 'REGISTRATION_FORM_ERRORS_MESSAGE_KEY'
    if (!allow) return errorMessage ?? 'REGISTRATION_LABEL_CORRECT_ERRORS'
    return incomplete.length > 0 ? 'REGISTRATION_LABEL_ENTER_MANDATORY_FIELDS' : undefined
  }

  /** What no section shows stays as it was recorded. */
  toRecords(): ObservationRecord[] {
    const ofForms = this.formValues().flatMap(({ observations }) => observations as unknown as ObservationRecord[])
    const ofSets = new ObservationFilter().filter(this.trees)
    return [...inTheirSets(ofSets, this.savedOfNoForm), ...ofForms.map(asRecorded)]
  }

  /** Somebody has emptied all that was saved, as of the wrong patient: then nothing is required any more. */
  private get takesAllBack(): boolean {
    const records = this.toRecords()
    return records.length > 0 && records.every(({ voided }) => voided)
  }

  private get trees(): ObservationSource[] {
    return this.ofSets.filter(each => !this.shownAtFirst.includes(each))
  }

  private get forms(): ObservationForm[] {
    return this.sections.flatMap(({ form }) => (form instanceof ObservationForm ? form : []))
  }

  private formValues() {
    return this.forms.flatMap(form => form.component?.getValue() ?? [])
  }

  /** Unlike in a consultation, a set that nobody has touched must have its required values too. */
  private lacksValue({ rootObservation: root }: ConceptSetForm): boolean {
    return root !== null && [root, ...nodesBelow(root)].some(isMissing)
  }

  private conceptSetSections(extensions: readonly Extension[]): VisitSection[] {
    const { services, ofSets: observations, patient } = this
    const context = { visitType: '', patient }
    return extensions
      .map(extension => new ConceptSetSection(services, extension, services.session.currentUser, {}, [], {}))
      .filter(section => section.isAvailable(context))
      .map(({ label, options, conceptName: conceptSetName }, index) => ({
        label,
        options,
        form: new ConceptSetForm(services, { conceptSetName, observations, patient, conceptSetFocused: index === 0 }),
      }))
  }

  /** None for a form that the device doesn't have. */
  private formSection(extension: Extension, storedForms: readonly FormRecord[]): VisitSection[] {
    const { services, saved } = this
    const options = optionsOf(extension)
    const stored = storedForms.find(({ name }) => name === options.formName)
    if (!stored) {
      const place = `${placeOf(extension)}.extensionParams.formName`
      services.configFaults.tell(`No form is called "${options.formName}" here`, place)
      return []
    }
    const { uuid, name, version } = stored
    return [
      {
        label: name,
        options,
        form: new ObservationForm(services, uuid, services.session.currentUser, name, version, saved, extension),
      },
    ]
  }
}
