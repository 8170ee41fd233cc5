import { observableRef } from 'mobx'
import type { Container, FormObservation } from '../../../components/zanvik-form-controls/src'
import type { ObservationSource } from '../../domain/observationFilter'
import { Load } from '../../page/load/load'
import { model } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import type { FormPatient } from '../form/conceptSetForm'
import type { FormDefinitions, OpenForm } from './formDefinitions'
import {
  holdValues,
  isStanding,
  optionsOf,
  type SectionExtension,
  type SectionOptions,
  type SectionUser,
} from './sectionValues'

export interface ObservationFormServices {
  readonly formDefinitions: FormDefinitions
}

export interface FormOpening {
  readonly patient: FormPatient
  /** That of the encounter, for scripts that reckon from today. Without it, today. */
  readonly day?: Date | null
  /** Every finding counts, even on a form that nobody has touched. */
  readonly validateForm?: boolean
}

const withoutVoided = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  observations
    .filter(isStanding)
    .map(each => (each.groupMembers?.length ? { ...each, groupMembers: withoutVoided(each.groupMembers) } : each))

/** An observation template whose content is a data-defined form. It keeps that form while it is closed. */
export class ObservationForm {
  /** What was saved of this form and version; after `readBack`, what was entered. */
  observations: readonly ObservationRecord[]
  readonly options: SectionOptions
  readonly conceptName: string
  readonly label: string
  readonly id: string
  alwaysShow: boolean
  /** A mark for screens that unfold their sections. */
  isOpen: boolean
  isLoaded = false
  klass = ''
  collapseInnerSections = { value: false }
  /** From the first opening on. */
  content: Load<OpenForm> | undefined = undefined
  isValid: boolean | undefined = undefined
  private edits = 0
  readonly errorMessage = null
  private added: boolean

  constructor(
    private readonly services: ObservationFormServices,
    readonly formUuid: string,
    private readonly user: SectionUser,
    readonly formName: string,
    readonly formVersion: string,
    observations: readonly ObservationSource[] | null | undefined,
    extension?: SectionExtension,
  ) {
    const isOwn = ({ formFieldPath: path }: ObservationRecord) =>
      typeof path === 'string' && path.startsWith(`${formName}.${formVersion}/`)
    this.observations = withoutVoided(((observations ?? []) as readonly ObservationRecord[]).filter(isOwn))
    this.options = optionsOf(extension)
    this.conceptName = formName
    this.label = formName
    this.id = `concept-set-${formUuid}`
    this.alwaysShow = Boolean(user?.isFavouriteObsTemplate(formName))
    this.isOpen = this.observations.length > 0
    this.added = this.hasSomeValue()
    model(this, { services: false, observations: observableRef })
  }

  /** The form as it is filled in. None before it was opened, or when it could not be: `observations` then stand. */
  get component(): Container | undefined {
    return this.content?.value?.container
  }

  get entered(): object | null {
    return this.component ? { edits: this.edits } : null
  }

  /** A form that holds a value is always added. */
  get isAdded(): boolean {
    return this.added || this.hasSomeValue()
  }

  set isAdded(isAdded: boolean) {
    this.added = isAdded
  }

  isAvailable(_context?: object): boolean {
    return true
  }

  isDefault(): boolean {
    return false
  }

  canAddMore(): boolean {
    return false
  }

  getObservationsForConceptSection(): ObservationRecord[] {
    return this.observations.filter(({ formFieldPath: path }) => String(path).startsWith(`${this.formName}.`))
  }

  hasSomeValue(): boolean {
    return holdValues(this.getObservationsForConceptSection())
  }

  show(): void {
    this.isOpen = true
    this.isLoaded = true
  }

  toggleDisplay(): void {
    if (this.isOpen) this.isOpen = false
    else this.show()
  }

  toggle(): void {
    this.isAdded = !this.added
    if (this.isAdded) this.show()
  }

  /** Makes the form, unless it stands or is on its way. Fails for a definition that cannot be read or set up. */
  async open({ patient, day, validateForm = false }: FormOpening): Promise<void> {
    if (this.component || this.content?.state === 'loading') return
    this.content = new Load(() =>
      this.services.formDefinitions.open(this, {
        observations: this.observations as unknown as readonly FormObservation[],
        collapse: this.collapseInnerSections.value,
        patient: patient as { readonly uuid?: string },
        day,
        validateForm,
        onEdited: () => {
          this.edits++
          // The mark of a refused form goes with its last error.
          if (this.isValid === false) this.readBack()
        },
      }),
    )
    await this.content.run()
  }

  /** Notes what has been entered, and whether it is in order. */
  readBack(): void {
    const value = this.component?.getValue()
    if (!value) return
    this.observations = value.observations as unknown as readonly ObservationRecord[]
    this.isValid = !value.errors?.length
  }

  maximizeInnerSections(): void {
    this.collapse(false)
  }

  minimizeInnerSections(): void {
    this.collapse(true)
  }

  clone(): ObservationForm {
    const clone = new ObservationForm(this.services, this.formUuid, this.user, this.formName, this.formVersion, [])
    clone.isOpen = true
    return clone
  }

  /** Forgets all that was entered. */
  empty(): void {
    this.observations = []
    this.content = undefined
    this.isValid = undefined
    this.added = false
  }

  private collapse(value: boolean): void {
    this.collapseInnerSections = { value }
    this.component?.setProperties({ collapse: value })
  }
}
