import { everyObservation, standing } from '../../domain/merge/observations/observationContent'
import type { ObservationSource } from '../../domain/observationFilter'
import { ObservationValueMapper } from '../../domain/observationValueMapper'
import type { ConfigFaults } from '../../page/configFaults'
import { HttpFailure } from '../../page/http/http'
import { Load } from '../../page/load/load'
import { model } from '../../page/model'
import { ScriptFailure } from '../../page/scripts/script'
import type { Translation } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import type { ConceptRecord } from '../../records/metadata'
import type { DomainServices } from '../../strategies/domainServices'
import type { SharedServices } from '../../strategies/shared'
import type { UiHelperServices } from '../../uiHelper/uiHelperServices'
import { dataAddressOf } from '../../util/dataAddress'
import { instantOf } from '../../util/dates/instantOf'
import { type ConceptSetUi, NO_SETTINGS } from '../concepts/conceptSetUi'
import type { ConceptSetUiConfigService } from '../concepts/conceptSetUiConfigService'
import { ConditionRunner, type ConditionServices } from '../rules/conditionRunner'
import { entryFor, treeOf } from '../tree/observationTree'
import type { ObservationRow, TabularObservations } from '../tree/tabularObservations'
import {
  type ConceptSetTreeNode,
  drawnMembersOf,
  isDetails,
  isPlain,
  isTable,
  liveMembersOf,
  nodesBelow,
  type SavedNode,
} from '../tree/treeNode'
import { setDefaults } from './defaults'
import { tellUnsuited } from './unsuited'
import { ALLOWED, findInvalidNodes, type Validation } from './validation'

export interface ConceptSetFormServices
  extends ConditionServices,
    Pick<DomainServices, 'conceptSetService' | 'observationsService'>,
    Pick<SharedServices, 'visitDocumentService'>,
    Pick<UiHelperServices, 'contextChangeHandler' | 'spinner'> {
  readonly $zanvikTranslate: Translation
  readonly conceptSetUiConfigService: ConceptSetUiConfigService
  readonly configFaults: ConfigFaults
}

export interface FormPatient {
  readonly uuid?: string | null
}

interface ConceptSetFormInputs {
  readonly conceptSetName: string
  readonly conceptSetUuid?: string
  /** The host's list. The form's root takes the place of the saved observation of its set, or is added. */
  readonly observations: ObservationSource[]
  /** Rules get a copy of the whole record. */
  readonly patient: FormPatient
  /** The first field takes the focus. */
  readonly conceptSetFocused?: boolean
}

const timeOf = ({ encounterDateTime }: ObservationRecord) => instantOf(encounterDateTime)

interface ValidationRegistry {
  add(validation: () => Validation): void
}

/**
 * The form of one concept set: its tree, rules and validation. It needs no view, and outlives the one that draws it.
 */
export class ConceptSetForm {
  /** Empty when there is no set of that name. */
  readonly tree = new Load(() => this.build())
  /** From the last validation: required fields count only once the form has a value. */
  atLeastOneValueIsSet = false
  /** How often the form has been refused. */
  refusals = 0
  /** A file is on its way to the server. */
  isUploading = false
  private config: ConceptSetUi = {}
  /** Runs the rule of the field that is being typed in. */
  private tellTyped: (() => void) | undefined
  private readonly conditions: ConditionRunner

  constructor(
    private readonly services: ConceptSetFormServices,
    readonly inputs: ConceptSetFormInputs,
  ) {
    this.conditions = new ConditionRunner(services, inputs.patient)
    model(this, { services: false, inputs: false })
  }

  get rootObservation(): SavedNode | null {
    return this.tree.value ?? null
  }

  /** What it would save now. A file counts from the moment when it is chosen. */
  get entered(): object | null {
    const { isUploading, rootObservation: root } = this
    return root && { isUploading, record: root.toRecord() }
  }

  get settings() {
    return this.config[this.inputs.conceptSetName] ?? NO_SETTINGS
  }

  /** How many visits its earlier values come from, where the hospital has set it. */
  get numberOfVisits(): number | null {
    return Number(this.settings.numberOfVisits) || null
  }

  /** Takes part in the host's validation from now on, and opens. */
  start(registry: ValidationRegistry = this.services.contextChangeHandler): Promise<void> {
    registry.add(() => this.validateObservationTree())
    return this.open()
  }

  /** Builds the tree; a form that has one only runs its rules over it again. */
  async open(): Promise<void> {
    try {
      if (this.rootObservation) this.runConditions(this.rootObservation)
      else await this.tree.run()
    } catch (failure) {
      if (!(failure instanceof Error)) throw failure
      this.services.messagingService.showMessage('error', failure.message)
    }
  }

  validateObservationTree(): Validation {
    const root = this.rootObservation
    if (!root) return ALLOWED
    this.fieldLeft()
    if (this.isUploading) return { allow: false, errorMessage: 'FORM_STILL_UPLOADING_KEY' }
    this.atLeastOneValueIsSet = root.atLeastOneValueSet()
    const fields = isPlain(root) && root.isGroup() ? liveMembersOf(root) : [root]
    const validation = findInvalidNodes(fields, this.atLeastOneValueIsSet)
    if (!validation.allow) this.refusals++
    return validation
  }

  /** For a host that wants the required values of an untouched form too: marks those that are missing. */
  markRequiredFields(): void {
    this.atLeastOneValueIsSet = true
    this.refusals++
  }

  /** A field has changed: its rule runs within the node that holds it. */
  observationUpdated(field: ConceptSetTreeNode, container: ConceptSetTreeNode): void {
    this.change(() => {
      if (isDetails(field)) field.endDuration()
      this.conditions.runForChange(field, container)
    })
  }

  /** Shows what follows from a value that is being typed. "20" begins with a 2, so nothing is cleared for it yet. */
  observationBegun(field: ConceptSetTreeNode, container: ConceptSetTreeNode): void {
    this.change(() => this.conditions.runForChange(field, container, true))
    this.observationTyped(field, container)
  }

  /** The rule of the field runs once that is left, or before a save. */
  observationTyped(field: ConceptSetTreeNode, container: ConceptSetTreeNode): void {
    this.tellTyped = () => this.observationUpdated(field, container)
  }

  fieldLeft(): void {
    const { tellTyped } = this
    this.tellTyped = undefined
    tellTyped?.()
  }

  /** Puts an empty copy right after a field or group. */
  cloneNew(node: SavedNode, parent: ConceptSetTreeNode): void {
    if (!isPlain(parent)) return
    const copy = Object.assign(node.cloneNew(), { scrollToElement: true })
    parent.groupMembers.splice(parent.groupMembers.indexOf(node) + 1, 0, copy)
    const { $zanvikTranslate, messagingService } = this.services
    const text = $zanvikTranslate.translate('A new {{section}} section has been added', { section: node.label })
    messagingService.showMessage('info', text)
    this.walk(copy)
  }

  removeClonedObs(node: SavedNode): void {
    this.change(() => Object.assign(node, { voided: true, hidden: true }))
  }

  addRow(table: TabularObservations, row: ObservationRow): void {
    this.walk(table.addNew(row).obsGroup)
  }

  removeRow(table: TabularObservations, row: ObservationRow): void {
    this.change(() => {
      const added = table.remove(row)
      if (added) this.walk(added.obsGroup)
    })
  }

  /** Gives every field what was recorded of its concept in earlier visits. */
  async showPrevious(): Promise<void> {
    const { observationsService, spinner } = this.services
    const { conceptSetName, patient } = this.inputs
    const { numberOfVisits } = this
    const asked = { patientUuid: patient.uuid ?? '', conceptNames: [conceptSetName], numberOfVisits }
    const { data } = await spinner.forAjaxPromise(observationsService.find(asked))
    const earlier = everyObservation(standing(data)).sort((a, b) => timeOf(b) - timeOf(a))
    const root = this.rootObservation
    for (const node of root ? [root, ...nodesBelow(root)] : []) {
      const own = earlier.filter(({ concept, voided }) => !voided && concept.uuid === node.concept.uuid)
      if (own.length)
        node.previous = own.map(each => ({ value: ObservationValueMapper.map(each), date: each.observationDateTime }))
    }
  }

  /** The form is removed, and nobody can put right any more what its rules object to. */
  end(): void {
    if (this.rootObservation) this.conditions.withdrawAll(this.rootObservation)
  }

  /** Stores a file at the server and makes it the node's value. After a failure that stays. */
  async upload(node: SavedNode, file: File, fileType?: string): Promise<void> {
    const { spinner, visitDocumentService } = this.services
    const { uuid } = this.inputs.patient
    // The page is busy from now on: while a large file is read, no save must go without it either.
    const saving = dataAddressOf(file).then(content =>
      visitDocumentService.saveFile(content, uuid ?? '', undefined, file.name, fileType),
    )
    this.isUploading = true
    try {
      const { data, status } = await spinner.forAjaxPromise(saving)
      if (!data?.url) throw new HttpFailure(status, data, file.name)
      node.value = data.url
    } finally {
      this.isUploading = false
    }
  }

  private change(change: () => void): void {
    this.conditions.followChange(this.rootObservation, change)
  }

  private async build(): Promise<SavedNode | null> {
    const { conceptSetService, conceptSetUiConfigService, formConditions } = this.services
    const { conceptSetName, conceptSetUuid } = this.inputs
    const [{ data }] = await Promise.all([
      conceptSetService.getConcept({ name: conceptSetName, v: 'zanvik' }, false, conceptSetUuid),
      formConditions.load(),
    ])
    const [conceptSet] = data.results
    if (!conceptSet) return null
    this.config = conceptSetUiConfigService.getConfig()
    const root = this.takeRoot(conceptSet)
    this.runConditions(root)
    return root
  }

  private takeRoot(conceptSet: ConceptRecord): SavedNode {
    const { observations, conceptSetName, conceptSetFocused } = this.inputs
    const entry = entryFor(observations, conceptSet.uuid)
    const root = treeOf(observations, conceptSet, this.config)
    if (root === entry) return root
    tellUnsuited(root, this.services.configFaults)
    root.conceptSetName = conceptSetName
    observations.splice(entry ? observations.indexOf(entry) : observations.length, 1, root)
    // What stands empty in a saved form was left so, or cleared.
    if (!entry) setDefaults(root, this.config, this.services.configFaults)
    const first = drawnMembersOf(root).find(node => !isDetails(node) && !isTable(node) && node.isFormElement())
    if (first && conceptSetFocused) Object.assign(first, { isFocused: true })
    return root
  }

  /** A rule that fails leaves the form open, so that what was saved can still be seen and corrected. */
  private runConditions(root: SavedNode): void {
    try {
      this.walk(root)
    } catch (failure) {
      if (!(failure instanceof ScriptFailure)) throw failure
      this.services.messagingService.showMessage('error', failure.message)
    }
  }

  private walk(node: SavedNode): void {
    this.conditions.runFormConditionForAllObsRecursively(node.concept.name, node)
  }
}
