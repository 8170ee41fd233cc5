import { Constants } from '../constants'
import type {
  Collapse,
  ControlDefinition,
  FormAccess,
  FormDefinition,
  FormError,
  FormObservation,
  FormServices,
  FormTranslations,
  MessageType,
  ValueRecord,
} from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { build } from '../helpers/ControlRecordTreeBuilder'
import { add, find, getBrothers, liveRecords, remove, update } from '../helpers/ControlRecordTreeMgr'
import { asObservation } from '../helpers/fieldTypes'
import { getErrors, hasErrors, isLoss } from '../helpers/findings'
import { isOfForm } from '../helpers/formNamespace'
import { isTyped } from '../helpers/kinds'
import { formRequests } from '../helpers/media/FormRequests'
import { reportingRecords, withRoomForMedia } from '../helpers/reactions'
import { plainCopy } from '../helpers/scripts/plainCopy'
import { ScriptRunner } from '../helpers/scripts/ScriptRunner'
import { translator } from '../helpers/translator'
import { withChange } from '../helpers/values'
import { observationsBelow } from '../mapper/ObservationMapper'
import type { Notice } from './NotificationContainer'
import { fill, texts } from './texts'

/** What a host may change while the form is open. */
export interface FormSettings {
  /** The patient's record, which scripts get whole; its uuid alone does as well. */
  readonly patient?: { readonly uuid?: string } | string | null
  /** Opens or closes all sections and groups; without it they stay as the person put them. */
  readonly collapse?: boolean
  /** Every finding counts, even on a form that nobody has touched. */
  readonly validateForm?: boolean
  readonly translations?: FormTranslations
}

export interface ContainerProperties extends FormSettings {
  readonly metadata: FormDefinition
  /** What was saved of this form, or what `getValue` gave when it was last closed. */
  readonly observations: readonly FormObservation[]
  /** The day that is recorded, which the form's scripts take for today. */
  readonly day?: Date | null
  /**
   * Called for each thing that the person enters, changes or takes away, when the form has taken it in, and when a file
   * begins or ends its way to the server.
   */
  readonly onEdited?: () => void
}

interface FormValue {
  readonly observations: readonly FormObservation[]
  /** One list for each control that stops a save. */
  readonly errors?: readonly (readonly FormError[])[]
}

const STILL_UPLOADING: readonly FormError[] = [{ type: 'error', message: 'uploading' }]

/** What is shown of a form at one moment. */
interface FormState {
  readonly data: ControlRecord
  readonly form: FormAccess
  /** Error marks are to be seen. */
  readonly marked: boolean
  /** A fresh one for each save that was refused: what holds an error then is shown, wherever it stands. */
  readonly refusal?: object
  readonly collapse?: Collapse
  readonly notification?: Notice
}

export const patientRecord = ({ patient }: FormSettings) =>
  typeof patient === 'string' ? { uuid: patient } : (patient ?? undefined)

const collapseTo = (collapsed: boolean | undefined): Collapse | undefined =>
  collapsed === undefined ? undefined : { collapsed }

/**
 * One form and what was filled in. It needs no view: it is complete once it is made, and still answers after its view
 * has gone.
 */
export class Container {
  /** As they are laid out now. */
  controls: readonly ControlDefinition[]
  protected state: FormState
  protected runner: ScriptRunner
  /**
   * What the host asked of the sections is asked again whenever the form is drawn, until the person gives the form
   * something.
   */
  protected collapse: boolean | undefined
  /** What scripts have to say to the person, and nobody has shown yet. */
  private readonly alerts: string[] = []
  private noticeTimer: ReturnType<typeof setTimeout> | undefined
  private readonly listeners = new Set<() => void>()
  private readonly awaitedFiles = new Set<object>()
  /** The value that is being typed, with the tree before and after its script has run. */
  private entry: { readonly key: string; readonly before: ControlRecord; readonly after: ControlRecord } | undefined

  /** Fails when the script that sets the form up does. */
  constructor(
    private readonly services: FormServices,
    protected properties: ContainerProperties,
  ) {
    const { metadata, observations, collapse, validateForm } = properties
    const isRecorded = observations.some(isOfForm(metadata))
    // A script that counts the weeks until today would write over what was right on the day of the visit.
    this.runner = this.newRunner(isRecorded)
    this.collapse = collapse
    this.controls = metadata.controls.map(asObservation)
    const built = build({ ...metadata, controls: this.controls }, observations)
    const data = withRoomForMedia(this.runner.execute(metadata.events?.onFormInit, built))
    this.state = { data, form: this.access(), marked: false, collapse: collapseTo(collapse) }
    const reporting = reportingRecords(liveRecords(data), validateForm)
    if (reporting.length || isRecorded) {
      this.state = { ...this.state, data: this.react(data, reporting), marked: true }
      this.collapse = undefined
    }
    this.runner = this.newRunner()
    this.state = { ...this.state, ...this.alertsNotice() }
  }

  /** A chosen file is not at the server yet. */
  get isUploading(): boolean {
    return this.awaitedFiles.size > 0
  }

  /** What was filled in, ready to be saved, and what is wrong with it. */
  getValue(): FormValue {
    const { data } = this.state
    const observations = observationsBelow(data).map(plainCopy)
    const errors = this.isUploading ? [STILL_UPLOADING, ...getErrors(data)] : getErrors(data)
    const isChecked =
      this.properties.validateForm ||
      this.isUploading ||
      errors.flat().some(isLoss) ||
      observations.some(({ voided }) => !voided)
    return errors.length && isChecked ? { observations, errors } : { observations }
  }

  /** The form stays as it is filled in. */
  setProperties(settings: FormSettings): void {
    this.properties = { ...this.properties, ...settings }
    this.runner = this.newRunner()
    this.collapse = settings.collapse
    this.change(this.state.data, [], { form: this.access() })
  }

  /** Hides the marks of what is wrong until the next change. */
  hideMarks(): void {
    this.show({ marked: false })
  }

  /** After a refused save: marks what is wrong, and opens what hides it. */
  showErrors(): void {
    this.show({ marked: true, refusal: {} })
  }

  getState = (): FormState => this.state

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  protected newRunner(keepsValues = false): ScriptRunner {
    const { day, metadata } = this.properties
    const alert = (text: string) => void this.alerts.push(text)
    return new ScriptRunner(this.services, {
      patient: patientRecord(this.properties),
      form: metadata,
      day,
      alert,
      keepsValues,
    })
  }

  protected access(): FormAccess {
    return {
      translate: translator(this.properties.translations),
      onValueChanged: this.onValueChanged,
      onFieldLeft: this.onFieldLeft,
      onControlAdd: this.onControlAdd,
      onControlRemove: this.onControlRemove,
      showNotification: this.showNotification,
      awaitFile: this.awaitFile,
      awaitName: this.awaitName,
      ...formRequests(this.services, patientRecord(this.properties)?.uuid),
    }
  }

  private readonly onFieldLeft = (): void => {
    this.entry = undefined
  }

  private readonly onValueChanged = (key: string, change: ValueRecord): void => {
    const isNewValue = 'value' in change
    const tree = isNewValue ? this.treeFor(key) : this.state.data
    const changed = update(tree, key, record => withChange(record, change))
    const record = find(changed, key)
    if (!record) return
    this.collapse = undefined
    this.takeIn(changed, record, isNewValue)
    this.properties.onEdited?.()
  }

  /**
   * A value that is typed or corrected passes through others, which nobody means: a number is empty for a moment. What its
   * script has cleared over one of those is there again for the next.
   */
  private treeFor(key: string): ControlRecord {
    const { entry } = this
    const { data } = this.state
    return entry?.key === key && entry.after === data ? entry.before : data
  }

  /** The tree in which one instance has changed. A picture or film is followed by room for the next. */
  protected takeIn(changed: ControlRecord, record: ControlRecord, isNewValue: boolean): void {
    const kept = this.state.marked ? changed : this.firstTaken(changed, record)
    const grown = record.showAddMore ? withRoomForMedia(kept, getBrothers(kept, record.formFieldPath)) : kept
    const after = this.change(grown, isNewValue ? [record] : [], grown === kept ? {} : this.addedNotice(record.key))
    const isEntered = isNewValue && record.control && isTyped(record.control)
    this.entry = isEntered ? { key: record.key, before: grown, after } : undefined
  }

  /**
   * What the person enters first outlives the scripts of the controls whose error marks it brings into view, unless they
   * hide or lock it.
   */
  private firstTaken(changed: ControlRecord, { key, value, errors }: ControlRecord): ControlRecord {
    const revealed = this.react(changed, [])
    this.state = { ...this.state, marked: true }
    return update(revealed, key, record =>
      record.hidden || !record.enabled ? record : record.merge({ value, errors }),
    )
  }

  protected readonly onControlAdd = (key: string): void => {
    const before = new Set(liveRecords(this.state.data).map(record => record.key))
    const grown = add(this.state.data, key)
    const added = liveRecords(grown).filter(record => !before.has(record.key))
    if (added.length) this.change(grown, reportingRecords(added, this.properties.validateForm), this.addedNotice(key))
  }

  private readonly onControlRemove = (key: string): void => {
    this.collapse = undefined
    this.change(remove(this.state.data, key))
    this.properties.onEdited?.()
  }

  private readonly awaitFile = (): (() => void) => {
    const file = {}
    this.awaitedFiles.add(file)
    this.properties.onEdited?.()
    return () => {
      if (this.awaitedFiles.delete(file)) this.properties.onEdited?.()
    }
  }

  private readonly awaitName = (key: string, awaited: string): void => {
    this.show({ data: update(this.state.data, key, record => record.set('awaited', awaited)) })
    this.properties.onEdited?.()
  }

  private readonly showNotification = (message: string, type: MessageType): void => {
    this.show(this.notice(message, type))
  }

  private addedNotice(key: string) {
    const { concept, label, type } = find(this.state.data, key)?.control ?? {}
    const { translate } = this.state.form
    const name = concept?.name ?? (label && translate(label))
    return this.notice(fill(translate(texts.added), { name, type }), 'success')
  }

  private alertsNotice(): Pick<FormState, 'notification'> {
    const alerts = this.alerts.splice(0)
    return alerts.length ? this.notice(alerts.join('\n'), 'error') : {}
  }

  /** A notice comes and goes without touching the marks or the sections. */
  private notice(message: string, type: MessageType): Pick<FormState, 'notification'> {
    clearTimeout(this.noticeTimer)
    this.noticeTimer = setTimeout(() => this.show({ notification: undefined }), Constants.toastTimeout)
    return { notification: { message, type } }
  }

  /** Every change of the form ends here, applied to the newest tree. Answers the tree as the scripts leave it. */
  protected change(
    tree: ControlRecord,
    reporting: readonly ControlRecord[] = [],
    more: Partial<FormState> = {},
  ): ControlRecord {
    const collapse = collapseTo(this.collapse) ?? this.state.collapse
    const data = this.react(tree, reporting)
    this.show({ data, marked: true, collapse, ...more, ...this.alertsNotice() })
    return data
  }

  protected show(changes: Partial<FormState>): void {
    this.state = { ...this.state, ...changes }
    for (const listener of this.listeners) listener()
  }

  /** Runs the scripts of these controls, and of those whose error marks come into view with the first change. */
  private react(data: ControlRecord, reporting: readonly ControlRecord[]): ControlRecord {
    const revealed = this.state.marked ? [] : liveRecords(data).filter(hasErrors)
    return this.runner.settle(data, [...reporting, ...revealed])
  }
}
