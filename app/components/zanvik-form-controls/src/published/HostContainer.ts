import { Container, type ContainerProperties, type FormSettings, patientRecord } from '../components/Container'
import type { FormAccess, Told, ValueRecord } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { find, update } from '../helpers/ControlRecordTreeMgr'
import { asObservation } from '../helpers/fieldTypes'
import { getInterpretation } from '../helpers/findings'
import { isRepeatedMedia } from '../helpers/reactions'
import { redefinedControls, withDefinitions } from '../helpers/redefinition'
import { isSameValue } from '../helpers/values'
import type { ChildProps } from './properties'

/** A form in which components stand that are not the library's own, with all that those may ask of it. */
export interface HostForm extends FormAccess {
  readonly shared: Pick<ChildProps, 'formName' | 'formVersion' | 'patientUuid' | 'validateForm'>
  onControlAdd(key: string, isNotificationShown?: boolean): void
  onEventTrigger(key: string, eventName: string): void
}

const contentOf = ({ value, errors }: ControlRecord) => JSON.stringify([value, errors])

/** The instance as such a component tells it. A value that it was given, and tells again, is no new one. */
export function withTold(record: ControlRecord, change: ValueRecord, { errors }: Told): ControlRecord {
  const isNew = 'value' in change && !isSameValue(record.value.value, change.value)
  const value = { ...record.value, ...change, value: isNew ? (change.value ?? undefined) : record.value.value }
  const found = errors ?? (isNew ? undefined : record.errors)
  const told = record.merge({ value, errors: found, edited: record.edited || isNew })
  if (!isNew || 'interpretation' in change) return told
  return told.set('value', { ...value, interpretation: getInterpretation(told) })
}

/** The form on pages that are not ours. */
export class HostContainer extends Container {
  /** The form stays as it is filled in, also where its author has changed the definition meanwhile. */
  override setProperties(settings: FormSettings & Pick<ContainerProperties, 'metadata'>): void {
    const { data } = this.state
    const { children = [] } = data
    if (settings.metadata !== this.properties.metadata) {
      this.controls = redefinedControls(settings.metadata.controls.map(asObservation), children)
      this.state = { ...this.state, data: data.set('children', withDefinitions(children, this.controls)) }
    }
    super.setProperties(settings)
  }

  protected override access(): HostForm {
    const { metadata, validateForm } = this.properties
    const form = super.access()
    return {
      ...form,
      shared: {
        formName: metadata.name,
        formVersion: metadata.version,
        patientUuid: patientRecord(this.properties)?.uuid,
        validateForm: Boolean(validateForm),
      },
      onValueChanged: (key, change, told) => (told ? this.hear(key, change, told) : form.onValueChanged(key, change)),
      onControlAdd: (key, isNotificationShown) => {
        const { notification, data } = this.state
        // The form itself sees to room for the next one.
        if (isRepeatedMedia(find(data, key))) return
        form.onControlAdd(key)
        if (isNotificationShown === false) this.show({ notification })
      },
      onEventTrigger: (key, eventName) => {
        const owner = find(this.state.data, key)
        const text: string | undefined = Reflect.get(owner?.control?.events ?? {}, eventName)
        if (text) this.change(this.runner.execute(text, this.state.data, owner))
      },
    }
  }

  private hear(key: string, change: ValueRecord, told: Told): void {
    const record = find(this.state.data, key)
    const next = record && withTold(record, change, told)
    if (!next || contentOf(next) === contentOf(record)) return
    this.collapse = undefined
    const changed = update(this.state.data, key, () => next)
    this.takeIn(changed, next, !isSameValue(record.value.value, next.value.value))
  }
}
