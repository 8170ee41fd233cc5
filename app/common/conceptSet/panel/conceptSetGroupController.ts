import { observableRef, reaction } from 'mobx'
import type { User } from '../../auth/user'
import type { UserService } from '../../auth/userService'
import type { Consultation } from '../../domain/consultation/consultation'
import type { MessagingService } from '../../page/messages/messages'
import { model } from '../../page/model'
import type { PageEvents } from '../../page/pageEvents'
import type { Translation } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import type { UiHelperServices } from '../../uiHelper/uiHelperServices'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ConceptSetUiConfigService } from '../concepts/conceptSetUiConfigService'
import type { ConceptSetSection } from '../sections/conceptSetSection'
import { watchEdits } from '../sections/edits'
import type { FormOpening } from '../sections/observationForm'
import { isFormTemplate, type ObservationPageSection as Section } from '../sections/observationPageSection'
import { type ComputeServices, computeField } from './computeField'
import { ConceptSetGroupPanelViewValidationHandler } from './validationHandlers'

interface ConceptSetGroupServices extends ComputeServices, Pick<UiHelperServices, 'contextChangeHandler' | 'spinner'> {
  readonly conceptSetUiConfigService: Pick<ConceptSetUiConfigService, 'getConfig'>
  readonly $zanvikTranslate: Translation
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly pageEvents: PageEvents
  readonly session: { readonly currentUser: unknown }
  readonly userService: Pick<UserService, 'savePreferences'>
}

interface ConceptSetGroupInputs {
  /** The sections of the consultation, in an observed list that the panel changes in place. */
  readonly allTemplates: Section[]
  /** What decides whether a template is on offer. Its rule runs again for each new record. */
  readonly context?: object
  readonly patient: { readonly uuid: string }
  readonly consultation: Consultation
}

const ACTIVE = 'active'

export const getNormalized = (name: string) => name.replace(/['.\s()/,\\]+/g, '_')

function collapse(section: Section): void {
  Object.assign(section, { klass: '', isOpen: false, isLoaded: false })
  if (isFormTemplate(section)) section.readBack()
}

/** The templates of a consultation in a list, and one of them open beside it. */
export class ConceptSetGroupController {
  leftPanelConceptSet: Section | null = null
  /** Unknown until the panel has started. */
  private available: readonly Section[] | null = null

  constructor(
    private readonly services: ConceptSetGroupServices,
    readonly inputs: ConceptSetGroupInputs,
  ) {
    model(this, { services: false, inputs: false, available: observableRef })
  }

  start() {
    const { inputs } = this
    let isShown = true
    this.services.contextChangeHandler.add(() => (isShown ? this.validate() : { allow: true }))
    const stop = reaction(
      () => [inputs.context, inputs.allTemplates.map(section => [section.klass, section.isAdded, section.alwaysShow])],
      () => this.followHost(),
      { fireImmediately: true },
    )
    return () => {
      stop()
      isShown = false
      const open = this.leftPanelConceptSet
      if (open && isFormTemplate(open)) open.readBack()
    }
  }

  get listed(): readonly Section[] | undefined {
    return this.available?.filter(section => section.isAdded || section.alwaysShow)
  }

  /** What the open form is made for. */
  get opening(): FormOpening {
    const { consultation, patient } = this.inputs
    return { patient, day: DateUtil.parse(consultation.encounterDateTime) }
  }

  validate() {
    return new ConceptSetGroupPanelViewValidationHandler(this.inputs.allTemplates).validate()
  }

  /** Settles once the section's form stands. */
  showLeftPanelConceptSet(section: Section): Promise<void> {
    const open = this.leftPanelConceptSet
    if (open && open !== section) collapse(open)
    this.leftPanelConceptSet = section
    Object.assign(section, { klass: ACTIVE, isAdded: true })
    section.show()
    this.inputs.consultation.shownLast = section
    return section.open(this.opening)
  }

  isLastClonedSection(section: Section): boolean {
    const listed = this.listed ?? []
    return listed[listed.indexOf(section) + 1]?.label !== section.label
  }

  /** Whether the section at this place repeats the template before it. */
  isClonedSection(index: number): boolean {
    const { allTemplates } = this.inputs
    return index > 0 && allTemplates[index - 1]?.label === allTemplates[index]?.label
  }

  /** Puts an empty copy right after the section at this place. */
  clone(index: number): Section | undefined {
    const copy = this.inputs.allTemplates[index]?.clone()
    if (copy) this.inputs.allTemplates.splice(index + 1, 0, copy)
    return copy
  }

  async clonePanelConceptSet(section: Section): Promise<void> {
    const copy = this.clone(this.inputs.allTemplates.indexOf(section))
    if (!copy) return
    this.tell('CLINICAL_TEMPLATE_ADDED_SUCCESS_KEY', section)
    await this.showLeftPanelConceptSet(copy)
  }

  /** What was saved is taken back by clearing it, so that the save can void it. */
  canRemove(section: Section): boolean {
    return !section.observations.some(observation => (observation as ObservationRecord).uuid)
  }

  /** The last section of a template stays in the list, emptied: the page that offers it holds this very one. */
  remove(section: Section): void {
    const { allTemplates } = this.inputs
    if (!this.canRemove(section)) return
    collapse(section)
    section.empty()
    if (allTemplates.some(other => other !== section && other.label === section.label))
      allTemplates.splice(allTemplates.indexOf(section), 1)
    if (this.leftPanelConceptSet === section) this.leftPanelConceptSet = null
    this.tell('CLINICAL_TEMPLATE_REMOVED_SUCCESS_KEY', section)
  }

  /** Pins the template, with all its copies, or lets it go. */
  async togglePref({ conceptName, alwaysShow: wasPinned }: Section): Promise<void> {
    const { session, spinner, userService } = this.services
    const user = session.currentUser as User | null
    for (const section of this.inputs.allTemplates)
      if (section.conceptName === conceptName) section.alwaysShow = !wasPinned
    if (user?.isFavouriteObsTemplate(conceptName) !== wasPinned) return
    user.toggleFavoriteObsTemplate(conceptName)
    await spinner.forAjaxPromise(userService.savePreferences())
  }

  focusOnErrors(): void {
    const open = this.leftPanelConceptSet
    this.services.messagingService.showMessage('error', open?.errorMessage || 'CLINICAL_FORM_ERRORS_MESSAGE_KEY')
    this.showErrors()
  }

  /** Brings the person to what is wrong in the open section. */
  showErrors(): void {
    const open = this.leftPanelConceptSet
    if (open && isFormTemplate(open)) open.component?.showErrors()
    this.services.pageEvents.emit('event:errorsOnForm')
  }

  showPreviousButton(conceptSetName: string): boolean {
    return Boolean(this.services.conceptSetUiConfigService.getConfig()[conceptSetName]?.showPreviousButton)
  }

  /** The form of this set, if it is shown, gets the values of earlier visits. */
  showPrevious(conceptSetName: string): void {
    this.services.pageEvents.emit('event:showPrevious', conceptSetName)
  }

  /** Has the server work out what follows from the values entered so far. */
  computeField(section: ConceptSetSection): Promise<void> {
    const { consultation, patient } = this.inputs
    return this.services.spinner.forAjaxPromise(computeField(this.services, consultation, patient, section))
  }

  /** The consultation hears of the edits of one section. Answers what ends that. */
  watch(section: Section): () => void {
    const { consultation } = this.inputs
    return watchEdits(
      section,
      () => consultation.isEdited,
      () => consultation.markEdited(),
    )
  }

  /** The host opens a section by marking it active. Of several, the last ends open. */
  private followHost(): void {
    const { allTemplates, context } = this.inputs
    this.available = allTemplates.filter(section => section.isAvailable(context))
    if (this.leftPanelConceptSet && !allTemplates.includes(this.leftPanelConceptSet)) this.leftPanelConceptSet = null
    const asked = this.listed?.filter(section => section.klass === ACTIVE && section !== this.leftPanelConceptSet) ?? []
    const last = asked.pop()
    for (const section of asked) collapse(section)
    if (last) void this.showLeftPanelConceptSet(last)
  }

  private tell(key: string, { label }: Section): void {
    this.services.messagingService.showMessage('info', this.services.$zanvikTranslate.translate(key, { label }))
  }
}
