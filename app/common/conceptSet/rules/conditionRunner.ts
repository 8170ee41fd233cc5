import type { ConfigFaults } from '../../page/configFaults'
import type { MessagingService } from '../../page/messages/messages'
import { type ConceptSetTreeNode, isDetails, isFile, isMultiSelect, isTable, isYesNo } from '../tree/treeNode'
import { isValue } from '../tree/values'
import { type FormConditions, placeOfRule } from './formConditions'
import { fieldsNamed, fieldsOf, getFlattenedObsValues, ruleNamesOf, type Scope, scopeOf } from './scope'

export interface ConditionServices {
  readonly configFaults: Pick<ConfigFaults, 'tell'>
  readonly formConditions: FormConditions
  readonly messagingService: Pick<MessagingService, 'showMessage' | 'withdraw'>
}

interface FormConditionResult {
  readonly enable?: readonly string[]
  readonly disable?: readonly string[]
  readonly show?: readonly string[]
  readonly hide?: readonly string[]
  readonly error?: string
}

interface FieldState {
  readonly disabled: boolean
  readonly hide: boolean
  readonly error: string | undefined
}

/** One trigger with all that follows from it. */
interface Run {
  readonly formName: string
  readonly scope: Scope
  /** The rules that have led here: rules may name each other in a circle. */
  readonly running: readonly string[]
  /** What is disabled or hidden is not cleared yet. */
  readonly keepsValues?: boolean
}

const ENABLED: FieldState = { disabled: false, hide: false, error: undefined }
const STATES = {
  disable: { ...ENABLED, disabled: true },
  enable: ENABLED,
  show: ENABLED,
  hide: { ...ENABLED, disabled: true, hide: true },
} satisfies Record<string, FieldState>

/** "enabled" for "enable" would change no field. */
const isRead = (name: string) => name === 'error' || Object.hasOwn(STATES, name)

const SETTING_ORDER = ['disable', 'enable', 'show', 'hide'] as const
const CASCADE_ORDER = ['enable', 'disable', 'show', 'hide'] as const

function clearFieldValuesOnDisabling(node: ConceptSetTreeNode): void {
  if (isTable(node)) return
  if (isMultiSelect(node)) for (const answer of node.getChosenAnswers()) node.toggleSelection(answer)
  else {
    // Null, because the server keeps a note that is left out.
    Object.assign(node, { comment: null, showComment: false })
    if (isValue(node.value) || isYesNo(node)) node.value = undefined
  }
}

function setObservationState(nodes: Scope, state: FieldState, keepsValues?: boolean): void {
  for (const node of nodes) {
    Object.assign(node, state)
    // A picture that was voided keeps its value: without one its field would be gone for good.
    if (state.disabled && !keepsValues && !(node.voided && isFile(node))) clearFieldValuesOnDisabling(node)
    setObservationState(isTable(node) ? node.rows.map(row => row.obsGroup) : fieldsOf(node), state, keepsValues)
  }
}

const objectionsIn = (group: ConceptSetTreeNode): string[] =>
  fieldsOf(group).flatMap(member => [...(member.error ? [String(member.error)] : []), ...objectionsIn(member)])

/** Runs the implementation's rules over the tree of one form. Fails when a rule does; what was done by then stays. */
export class ConditionRunner {
  /** By field, whether its rule still objects when it is asked as it was then. */
  private readonly objections = new WeakMap<ConceptSetTreeNode, () => boolean>()

  constructor(
    private readonly services: ConditionServices,
    private readonly patient: unknown,
  ) {}

  /** For a form that is opened, or a copy that is added: every rule runs within the group that holds its field. */
  runFormConditionForAllObsRecursively(formName: string, group: ConceptSetTreeNode): void {
    for (const member of fieldsOf(group)) {
      if (isDetails(group) && member === group.primaryObs) continue
      for (const name of this.rulesOf(member))
        this.runFormConditionForObs(false, name, { formName, scope: scopeOf(group), running: [] })
      this.runFormConditionForAllObsRecursively(formName, member)
    }
  }

  runForChange(field: ConceptSetTreeNode, container: ConceptSetTreeNode, keepsValues?: boolean): void {
    for (const name of this.rulesOf(field))
      this.runFormConditionForObs(true, name, {
        formName: container.concept.name,
        scope: scopeOf(container),
        running: [],
        keepsValues,
      })
  }

  /** What a rule objects to may be put right in another field, or go with its own, and then nothing says so. */
  followChange(root: ConceptSetTreeNode | null, change: () => void): void {
    const told = root ? objectionsIn(root) : []
    change()
    if (!root) return
    this.endObjections(root)
    const left = objectionsIn(root)
    this.withdraw(told.filter(text => !left.includes(text)))
  }

  /** For a form that is removed. */
  withdrawAll(root: ConceptSetTreeNode): void {
    this.withdraw(objectionsIn(root))
  }

  private withdraw(objections: readonly string[]): void {
    for (const text of objections) this.services.messagingService.withdraw('error', text)
  }

  private endObjections(group: ConceptSetTreeNode): void {
    for (const member of fieldsOf(group)) {
      if (member.error && !this.objections.get(member)?.()) Object.assign(member, { error: undefined })
      this.endObjections(member)
    }
  }

  private rulesOf(field: ConceptSetTreeNode): string[] {
    return ruleNamesOf(field).filter(name => this.services.formConditions.has(name))
  }

  private rulesOfFields(scope: Scope, names: readonly string[]): ReadonlySet<string> {
    return new Set(names.flatMap(name => fieldsNamed(scope, name)).flatMap(field => this.rulesOf(field)))
  }

  private ask(name: string, formName: string, values: object): FormConditionResult | null | undefined {
    return this.services.formConditions.run(name, formName, values, this.patient)
  }

  /** @param enableCase An answer without an error takes the earlier one off the rule's own field. */
  private runFormConditionForObs(enableCase: boolean, name: string, run: Run): void {
    const { formConditions } = this.services
    if (!formConditions.has(name) || run.running.includes(name)) return
    const values = getFlattenedObsValues(run.scope)
    const inner = { ...run, running: [...run.running, name] }
    for (const node of run.scope) {
      if (node.concept.name !== name || isTable(node)) continue
      const result = this.ask(name, run.formName, values)
      if (!result) continue
      for (const unread of Object.keys(result).filter(each => !isRead(each)))
        this.services.configFaults.tell(`A rule can't answer "${unread}"`, placeOfRule(name))
      this.apply(result, enableCase, name, inner)
    }
  }

  private apply(result: FormConditionResult, enableCase: boolean, name: string, run: Run): void {
    const error = result.error ? String(result.error) : undefined
    const namesOf = (change: keyof typeof STATES) => [result[change] ?? []].flat()
    if (error) this.services.messagingService.showMessage('error', error)
    const setAll = (names: readonly string[], state: FieldState) =>
      this.processConditions(run, names, state, placeOfRule(name))
    if (error || enableCase) setAll([name], { ...ENABLED, error })
    const [group] = run.scope
    if (error && group) {
      const objects = () => Boolean(this.ask(name, run.formName, getFlattenedObsValues(scopeOf(group)))?.error)
      for (const field of fieldsNamed(run.scope, name)) this.objections.set(field, objects)
    }
    for (const change of SETTING_ORDER) setAll(namesOf(change), STATES[change])
    for (const change of CASCADE_ORDER)
      for (const other of this.rulesOfFields(run.scope, namesOf(change)))
        this.runFormConditionForObs(!STATES[change].disabled, other, run)
  }

  /** @param place Of the rule that names the fields. */
  private processConditions(
    { scope, keepsValues }: Run,
    names: readonly string[],
    state: FieldState,
    place: string,
  ): void {
    for (const name of names) {
      const fields = fieldsNamed(scope, name)
      if (fields.length) setObservationState(fields, state, keepsValues)
      else this.services.messagingService.showMessage('error', `No element found with name : ${name}, in ${place}`)
    }
  }
}
