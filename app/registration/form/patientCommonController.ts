import { when } from 'mobx'
import type { SectionRule } from '../../common/appFramework/dynamicResourceLoader'
import { hasParts, type PatientForm, type TypedAge } from '../../common/domain/registration/patient'
import type { PatientInformation } from '../../common/domain/registration/patientConfig'
import { snapshotOf } from '../../common/domain/registration/snapshot'
import { Load } from '../../common/page/load/load'
import { model } from '../../common/page/model'
import { passingTime } from '../../common/page/passingTime'
import { dateConverter } from '../../common/uiHelper/pickers/dateConverter'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { AddressFieldsController } from '../address/addressFieldsController'
import type { RegistrationServices } from '../registrationServices'
import { PatientRelationshipController } from '../relationships/patientRelationshipController'
import { type DeathConcept, getDeathConcepts } from './deathConcepts'
import { type FormConfig, formConfigOf } from './formConfig'
import { applyRule, FormSection } from './sections'
import { seenByRules } from './seenByRules'

const NAMES_AND_AGE = /^((given|middle|family)Name(Local)?|age(Years|Months|Days))$/
const PARTS_OF_AGE = ['years', 'months', 'days'] as const
const AGE_AND_BIRTH_DATE = ['age', 'birthdate']

let lastKey = 0

/** The form of one patient model, new or stored. A save that keeps the screen makes another. */
export class PatientCommonController {
  readonly key = ++lastKey
  readonly isNew: boolean
  readonly takesFocus: boolean
  readonly config: FormConfig
  readonly sections: readonly FormSection[]
  readonly address: AddressFieldsController
  readonly relationships: PatientRelationshipController
  readonly deathConcepts: Load<DeathConcept[] | undefined>
  /** What the form held at first. */
  readonly opened: ReturnType<typeof snapshotOf>
  /** Something was entered since the form was opened or saved. */
  isEdited = false
  /** The birth date has given all parts of the age: without the years an adult would become an infant. */
  isAgeGiven: boolean
  /** As stored or typed, not worked out from an age. */
  private givenBirthdate: Date | null
  /** From before the tie to the last name. */
  private ownCaste: unknown
  /** What was changed last, until its field is left and its rule has run. */
  private openField: string | undefined = undefined
  private readonly readOnlyFields: readonly string[]
  private saved = ''
  private stopWatching = () => {}

  constructor(
    private readonly services: RegistrationServices,
    readonly patient: PatientForm,
    /** Of the form that this one takes the place of, on a screen where somebody is at work. */
    earlierConcepts?: Load<DeathConcept[] | undefined>,
  ) {
    const { dynamicResourceLoader, navigation, settings } = services
    this.isNew = !patient.uuid
    this.isAgeGiven = !this.isNew
    this.givenBirthdate = patient.birthdate
    this.opened = snapshotOf(patient)
    this.config = formConfigOf(settings)
    this.readOnlyFields = this.isNew ? [] : this.config.readOnlyFields.filter(name => patient[name])
    this.sections = settings.patientConfiguration
      .getOrderedPatientAttributesSections()
      .map(each => new FormSection(each, patient))
    this.address = new AddressFieldsController(services, patient.address)
    this.relationships = new PatientRelationshipController(services, patient)
    // Whoever has registered her may be typing the next patient's name already, over hers.
    this.takesFocus = !earlierConcepts && !navigation.parameters.isJustRegistered
    this.deathConcepts =
      earlierConcepts ??
      new Load(
        () => getDeathConcepts(services),
        concepts => !concepts,
      )
    for (const rule of dynamicResourceLoader.sectionRules.values()) this.applyRule(rule)
    model(this, { services: false })
  }

  /** Nothing here is waited for: the form works while the server keeps silent. */
  start(): () => void {
    void this.address.start()
    if (this.deathConcepts.state !== 'shown') void this.deathConcepts.run()
    this.takeAsSaved()
    return () => this.stopWatching()
  }

  /** What the form holds now is stored, or was never typed. */
  takeAsSaved(): void {
    this.saved = this.entries()
    this.stopWatching()
    this.isEdited = false
    this.stopWatching = when(
      () => this.entries() !== this.saved,
      () => {
        this.isEdited = true
      },
    )
  }

  /** A change that comes from the server is no entry of the clerk's. */
  follow(change: () => void): void {
    const { isEdited } = this
    change()
    if (!isEdited) this.takeAsSaved()
  }

  /** As date inputs take it. */
  get today(): string {
    return DateUtil.getDateWithoutTime(passingTime())
  }

  /** From when a death can be. */
  get dayOfBirth(): string {
    return dateConverter.toField(this.patient.birthdate)
  }

  /** Nobody has said how old the patient is. A typed 0 says it. */
  get lacksAge(): boolean {
    return !hasParts(this.patient.age)
  }

  /** The birth date lies in the future. Its own field says so, and it gives no age. */
  get isUnborn(): boolean {
    const { birthdate } = this.patient
    return Boolean(birthdate) && String(DateUtil.getDateWithoutTime(birthdate)) > this.today
  }

  /** The attributes that a rule has taken off the form, where nobody could correct them. */
  get hiddenFields(): string[] {
    return this.sections.flatMap(({ canShow, settings }) =>
      canShow ? [] : settings.attributes.map(({ name }) => name),
    )
  }

  isReadOnly(field: string): boolean {
    return this.readOnlyFields.includes(field)
  }

  isAutoComplete(field: string): boolean {
    return this.config.autoCompleteFields.includes(field)
  }

  getAutoCompleteList(field: string, query: string, type = '') {
    return this.services.patientAttributeService.search(field, query, type)
  }

  getDataResults({ results = [] }: { readonly results?: readonly string[] }): readonly string[] {
    return results
  }

  /** Enter saves from within a field that nobody has left, and a place may still be looked up. */
  async settle(): Promise<void> {
    if (this.openField) this.handleUpdate(this.openField)
    await this.services.spinner.forAjaxPromise(this.address.takeTyped())
  }

  handleUpdate(field: string): void {
    this.openField = undefined
    const { sectionRules } = this.services.dynamicResourceLoader
    // Whichever of the two is typed gives the other.
    const changed = AGE_AND_BIRTH_DATE.includes(field) ? AGE_AND_BIRTH_DATE : [field]
    for (const rule of changed.map(each => sectionRules.get(each))) if (rule) this.applyRule(rule)
  }

  showCasteSameAsLastName(): boolean {
    return this.config.caste !== undefined && !this.isReadOnly(this.config.caste)
  }

  /** Whoever unticks the box takes the tick back, and with it what that has written into a field further down. */
  setCasteAsLastName(isTied: boolean): void {
    const { config, patient } = this
    if (!config.caste) return
    if (isTied && !patient.sameAsLastName) this.ownCaste = patient[config.caste]
    patient.sameAsLastName = isTied
    patient[config.caste] = isTied ? patient.familyName : this.ownCaste
  }

  setName(part: string, text: string): void {
    this.patient[part] = text
    if (part === 'familyName' && this.patient.sameAsLastName) this.setCasteAsLastName(true)
  }

  /** The number of a ration card, say, may be scanned, but no name, age or place. */
  takesCode(field: string): boolean {
    return !NAMES_AND_AGE.test(field) && !this.address.shownLevels.some(({ addressField }) => addressField === field)
  }

  /** The card of the next patient, as a rule, while this one is still open: it must not save the form. */
  scanned(): void {
    if (this.entries() === this.saved) this.takeAsSaved()
    this.services.messagingService.showMessage('info', 'REGISTRATION_CARD_SCANNED_KEY')
  }

  /** A caste of its own ends the tie. */
  attributeChanged(name: string): void {
    const { patient } = this
    this.openField = name
    if (name === this.config.caste && patient[name] !== patient.familyName) patient.sameAsLastName = false
  }

  /**
   * The birth date follows, and the age stays as it is typed. Months have not all one length, so an age leads back to its
   * own birth date only nearly: whoever types the same age again must not move that.
   */
  setAge(part: TypedAge): void {
    const { patient, services } = this
    const { years, months, days } = { ...patient.age, ...part }
    this.openField = 'age'
    patient.age = services.age.create(years, months, days)
    if (this.lacksAge) patient.birthdate = null
    else if (this.isAgeGivenBy(this.givenBirthdate)) patient.birthdate = this.givenBirthdate
    else patient.calculateBirthDate()
  }

  setBirthdate(birthdate: Date | null): void {
    this.openField = 'birthdate'
    this.patient.birthdate = birthdate
    this.givenBirthdate = birthdate
    this.patient.calculateAge()
    this.isAgeGiven = Boolean(birthdate)
  }

  private isAgeGivenBy(birthdate: Date | null): boolean {
    const given = birthdate && this.services.age.fromBirthDate(birthdate)
    const typed = this.patient.age
    return PARTS_OF_AGE.every(part => given && Number(given[part]) === Number(typed?.[part]))
  }

  /** A saved cause that is no longer on offer is shown and kept. */
  get causesOfDeath(): readonly DeathConcept[] {
    const offered = this.deathConcepts.value ?? []
    const saved = this.patient.causeOfDeath
    return saved && !offered.some(({ uuid }) => uuid === saved.uuid) ? [...offered, saved] : offered
  }

  /** A date or a cause says that the patient has died. Clearing them doesn't say the opposite. */
  selectIsDead(details: Pick<PatientForm, 'deathDate' | 'causeOfDeath'>): void {
    const patient = Object.assign(this.patient, details)
    if (patient.causeOfDeath || patient.deathDate) patient.dead = true
  }

  disableIsDead(): boolean {
    const { causeOfDeath, deathDate, dead } = this.patient
    return Boolean((causeOfDeath || deathDate) && dead)
  }

  private applyRule(rule: SectionRule): void {
    const { configFaults, settings } = this.services
    const {
      show = [],
      hide = [],
      ...unread
    } = applyRule(rule, this.sections, seenByRules(this.patient, this.services.age))
    // A section stays away while the server has none of its attributes.
    const configured = settings.descriptor.getConfigValue<PatientInformation>('patientInformation') ?? {}
    const unknown = [...show, ...hide].filter(name => !Object.hasOwn(configured, name))
    const faults = [
      ...unknown.map(name => `There is no section "${name}"`),
      ...Object.keys(unread).map(name => `A rule can't answer "${name}"`),
    ]
    for (const fault of faults) configFaults.tell(fault, 'registration/fieldValidation.js: AttributesConditions.rules')
  }

  /** What the clerk can change. The number that a stored patient has of the server changes only by a synchronisation. */
  private entries(): string {
    const { isDead: _, hasRelationships: __, primaryIdentifier, ...entries } = snapshotOf(this.patient)
    const isEditable = this.isNew || this.patient.primaryIdentifier?.isUnconfirmed
    // A field that was emptied again holds nothing, as at first.
    const given = (_: string, value: unknown) => (value === '' ? undefined : (value ?? undefined))
    return JSON.stringify([entries, isEditable && primaryIdentifier], given)
  }
}
