/** Draws the library's own controls for whoever gives them the published properties. */
import { type ComponentType, useMemo } from 'react'
import type { ControlProps, ValueControlProps } from '../components/controlProps'
import type { ListSettings } from '../components/controls/answers/ServerList'
import { FormContext, MarksContext } from '../components/formContext'
import type { Concept } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { getFindings, hasErrors, NOTE_ALONE } from '../helpers/findings'
import { recordOfChild, recordOfValue } from './mapping'
import type { ChildProps, DatatypeProps } from './properties'
import { Standing } from './Standing'
import { useHosted } from './useHosted'

/** What a control tells of its value. Whether a note may stand without one is up to the form, which knows what was saved. */
const findingsIn = (record: ControlRecord) => getFindings(record).filter(({ message }) => message !== NOTE_ALONE)

const marksOf = (record: ControlRecord, isMarked: boolean) => ({
  hasErrors: isMarked && hasErrors(record),
  hasWarnings: getFindings(record).some(({ type }) => type === 'warning'),
})

/** The control of a type, such as a section. */
export function publishControl(Control: ComponentType<ControlProps>): ComponentType<ChildProps> {
  return function PublishedControl(given) {
    const record = recordOfChild(given)
    const [form, isMarked] = useHosted(given, record, {
      value(told) {
        const onActionDone = () => given.onEventTrigger?.(told.key, 'onValueChange')
        given.onValueChanged?.(told.key, told.value, findingsIn(told), onActionDone)
      },
      remark: ({ key, value }) => given.onValueChanged?.(key, value),
    })
    // A fresh one whenever the host draws it: sections then follow what it says.
    const collapse = useMemo(() => (given.collapse === undefined ? undefined : { collapsed: given.collapse }), [given])
    return (
      <FormContext value={form}>
        <MarksContext value={isMarked}>
          <Standing>
            <Control
              {...{ record, collapse }}
              {...marksOf(record, isMarked)}
              metadata={record.control ?? given.metadata}
              enabled={record.enabled}
              showAddMore={record.showAddMore && Boolean(given.showAddMore)}
              showRemove={record.showAddMore && Boolean(given.showRemove)}
            />
          </Standing>
        </MarksContext>
      </FormContext>
    )
  }
}

/** The control of a datatype or handler, which its `concept` names. */
export function publishDatatype(
  Control: ComponentType<ValueControlProps & ListSettings>,
  concept: Concept,
): ComponentType<DatatypeProps> {
  return function PublishedDatatype(given) {
    const { record, metadata } = recordOfValue(given, concept)
    const { labelKey, valueKey, autofocus } = given
    const [form, isMarked] = useHosted(given, record, {
      value(told, isFirst) {
        // Only numbers say that they tell what they were given.
        const onMount = isFirst && concept.datatype === 'Numeric' ? ([true] as const) : []
        given.onChange?.(told.value.value, findingsIn(told), ...onMount)
      },
    })
    return (
      <FormContext value={form}>
        <Standing>
          <Control
            {...{ record, metadata, labelKey, valueKey, autofocus }}
            {...marksOf(record, isMarked)}
            value={given.value}
            enabled={record.enabled}
            onChange={(value, told) => form.onValueChanged(record.key, { value }, told)}
          />
        </Standing>
      </FormContext>
    )
  }
}
