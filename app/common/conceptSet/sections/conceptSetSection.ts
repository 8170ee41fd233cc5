import { observableRef } from 'mobx'
import type { Concept } from '../../domain/conceptMapper'
import type { ObservationSource } from '../../domain/observationFilter'
import { list, model } from '../../page/model'
import { NO_RETURN, type Script, ScriptFailure } from '../../page/scripts/script'
import type { Scripts } from '../../page/scripts/scripts'
import type { ObservationRecord } from '../../records/encounter'
import { placeOf } from '../../util/settingPlaces'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import { ConceptSetForm, type ConceptSetFormServices, type FormPatient } from '../form/conceptSetForm'
import type { Validation } from '../form/validation'
import {
  holdValues,
  isStanding,
  optionsOf,
  type SectionExtension,
  type SectionOptions,
  type SectionUser,
} from './sectionValues'

export interface ConceptSetSectionServices extends ConceptSetFormServices {
  /** Ready before the first question of availability. */
  readonly scripts: Scripts
}

interface SetConcept {
  readonly uuid?: string
  readonly name?: { readonly name?: string }
  readonly names?: unknown
}

const NO_CONTEXT = {}

const nameOfType = ({ names }: SetConcept, type: string) =>
  (names as Concept['names'])?.find(({ conceptNameType }) => conceptNameType === type)?.name

/** An observation template whose content is the form of one concept set. It keeps that form while it is closed. */
export class ConceptSetSection {
  observations: ObservationSource[]
  readonly options: SectionOptions
  readonly conceptName: string
  readonly label: string
  readonly uuid: string | undefined
  /** Copies share it. */
  readonly id: string
  readonly allowAddMore: ConceptSettings['allowAddMore']
  /** Pinned by the user. */
  alwaysShow: boolean
  isAdded: boolean
  /** A mark for screens that unfold their sections. */
  isOpen: boolean
  isLoaded: boolean
  /** "active" asks the panel to open the section. */
  klass = ''
  collapseInnerSections = { value: false }
  /** From the first opening on. */
  form: ConceptSetForm | undefined = undefined
  /** That of the form, unless a host has given another. */
  validation: (() => Validation) | undefined = undefined
  /** How the last validation ended. */
  isValid: boolean | undefined = undefined
  errorMessage: string | null = null
  private availability = new WeakMap<object, boolean>()

  constructor(
    private readonly services: ConceptSetSectionServices,
    private readonly extension: SectionExtension,
    private readonly user: SectionUser,
    private readonly config: ConceptSettings | null | undefined,
    observations: readonly ObservationSource[] | null | undefined,
    private readonly conceptSet: SetConcept,
  ) {
    this.observations = list(observations?.filter(isStanding))
    this.options = optionsOf(extension)
    this.conceptName = conceptSet.name?.name ?? this.options.conceptName ?? ''
    this.label = nameOfType(conceptSet, 'SHORT') ?? nameOfType(conceptSet, 'FULLY_SPECIFIED') ?? this.conceptName
    this.uuid = conceptSet.uuid
    this.id = `concept-set-${conceptSet.uuid}`
    this.allowAddMore = config?.allowAddMore
    this.alwaysShow = Boolean(user?.isFavouriteObsTemplate(this.conceptName))
    this.isOpen = this.hasSomeValue()
    this.isLoaded = this.isOpen
    this.isAdded = this.isDefault() || this.isOpen
    model(this, { services: false, observations: observableRef, availability: false })
  }

  get entered() {
    return this.form?.entered ?? null
  }

  /** The rule runs once for each context record. One that fails, as for a visit that a device doesn't know, says no. */
  isAvailable(context: object = NO_CONTEXT): boolean {
    const isAvailable = this.availability.get(context) ?? this.askRule(context)
    this.availability.set(context, isAvailable)
    return isAvailable
  }

  isDefault(): boolean {
    return Boolean(this.options.default)
  }

  canAddMore(): boolean {
    return this.allowAddMore === true
  }

  /** Whether the server can work out values and drugs for it. */
  showComputeButton(): boolean {
    return this.config?.computeDrugs === true
  }

  /** The template may have been renamed since, or read in another language. */
  getObservationsForConceptSection(): ObservationSource[] {
    const isOwn = ({ concept }: ObservationRecord) => concept.uuid === this.uuid || concept.name === this.conceptName
    return this.observations.filter(each => isOwn(each as ObservationRecord))
  }

  hasSomeValue(): boolean {
    return holdValues(this.getObservationsForConceptSection())
  }

  show(): void {
    this.isOpen = true
    this.isLoaded = true
  }

  hide(): void {
    this.isOpen = false
  }

  toggleDisplay(): void {
    if (this.isOpen) this.hide()
    else this.show()
  }

  canToggle(): boolean {
    return !this.hasSomeValue()
  }

  toggle(): void {
    this.isAdded = !this.isAdded
    if (this.isAdded) this.show()
  }

  open({ patient }: { readonly patient: FormPatient }): Promise<void> {
    const { conceptName: conceptSetName, observations, uuid: conceptSetUuid } = this
    const inputs = { conceptSetName, conceptSetUuid, observations, patient }
    const form = this.form ?? new ConceptSetForm(this.services, inputs)
    form.atLeastOneValueIsSet = this.hasSomeValue()
    this.form = form
    this.validation = () => form.validateObservationTree()
    return form.open()
  }

  /** Nothing for a section that was never opened. */
  validate(): Validation | undefined {
    const validation = this.validation?.()
    this.isValid = validation?.allow
    this.errorMessage = validation?.errorMessage ?? null
    return validation
  }

  maximizeInnerSections(): void {
    this.collapseInnerSections = { value: false }
  }

  minimizeInnerSections(): void {
    this.collapseInnerSections = { value: true }
  }

  clone(): ConceptSetSection {
    const clone = new ConceptSetSection(this.services, this.extension, this.user, this.config, [], this.conceptSet)
    clone.isAdded = true
    clone.availability = this.availability
    return clone
  }

  /** Forgets all that was entered. */
  empty(): void {
    // A list of its own: a form that is still loading will put its root into the old one.
    this.observations = list()
    this.form?.end()
    this.form = undefined
    this.validation = undefined
    this.isValid = undefined
    this.errorMessage = null
    this.isAdded = false
  }

  private askRule(context: object): boolean {
    const { showIf } = this.options
    if (!showIf) return true
    const text = `function showIf(context) {\n${[showIf].flat().join('\n')}\n}\nvar isAvailable = context => Boolean(showIf(context))`
    const file = `the showIf of ${this.conceptName} in the extension file`
    let rule: Script | undefined
    try {
      rule = this.services.scripts.load(text, { file })
      if (rule.isSilent('showIf'))
        this.services.configFaults.tell(NO_RETURN, `${placeOf(this.options) ?? 'the extension file'}.showIf`)
      return rule.call<boolean>('isAvailable', [context])
    } catch (failure) {
      if (!(failure instanceof ScriptFailure)) throw failure
      // Nothing is wrong with a rule that asks for the type of a visit which has not begun.
      const lacksVisit = rule && text.includes('visitType') && !(context as { readonly visitType?: unknown }).visitType
      if (!lacksVisit) this.services.messagingService.showMessage('error', failure.message)
      return false
    }
  }
}
