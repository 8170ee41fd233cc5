import { type ComponentType, type ReactNode, useContext, useEffect, useMemo, useRef } from 'react'
import type { ControlProps, ValueControlProps } from '../components/controlProps'
import { FormContext, MarksContext, useSurroundings } from '../components/formContext'
import type { Concept } from '../contracts'
import { ControlRecord } from '../helpers/ControlRecord'
import { find, liveRecords } from '../helpers/ControlRecordTreeMgr'
import { getFindings, hasErrors, NOTE_ALONE } from '../helpers/findings'
import { formRequests } from '../helpers/media/FormRequests'
import { isComplexMediaConcept } from '../helpers/media/media'
import { withChange } from '../helpers/values'
import { type HostForm, withTold } from './HostContainer'
import { hostServices } from './host'
import { recordOfChild, recordOfValue } from './mapping'
import type { ChildProps, DatatypeProps } from './properties'
import { Standing } from './Standing'
import { useMarks, useReports } from './useReports'

type Shared = Pick<ChildProps, 'patientUuid' | 'showNotification' | 'onControlAdd' | 'validateForm'>
type Own = Pick<HostForm, 'onValueChanged' | 'onControlRemove' | 'onEventTrigger'> & Partial<HostForm>

/** A control that a host draws asks no form around it: this answers in its place, by what the host has given. */
function useStandIn({ patientUuid, showNotification, onControlAdd, validateForm }: Shared, own: Own): HostForm {
  const around = useContext(FormContext)
  const { translate } = useSurroundings()
  const requests = useMemo(() => around ?? formRequests(hostServices(), patientUuid), [around, patientUuid])
  return {
    ...requests,
    translate,
    shared: { patientUuid, validateForm },
    showNotification: (message, type) => showNotification?.(message, type),
    onControlAdd: (key, isNotificationShown) => onControlAdd?.(key, isNotificationShown),
    ...own,
  }
}

const StandIn = ({ form, children }: { form: HostForm; children: ReactNode }) => (
  <FormContext value={form}>
    <Standing>{children}</Standing>
  </FormContext>
)

/** Pictures and films ask for their next instance by themselves, each once. */
function useRoomForMedia(records: readonly ControlRecord[], onControlAdd: ChildProps['onControlAdd']) {
  const asked = useRef(new Set<string>())
  const makeRoom = ({ key, showAddMore, value, control }: ControlRecord, isNotificationShown: boolean) => {
    if (!showAddMore || !value.value || !isComplexMediaConcept(control?.concept) || asked.current.has(key)) return
    asked.current.add(key)
    onControlAdd?.(key, isNotificationShown)
  }
  useEffect(() => {
    for (const record of records) makeRoom(record, false)
  })
  return makeRoom
}

/** What a control tells of its value. Whether a note may stand without one is up to the form, which knows what was saved. */
const findingsIn = (record: ControlRecord) => getFindings(record).filter(({ message }) => message !== NOTE_ALONE)

const isWarned = (record: ControlRecord) => getFindings(record).some(({ type }) => type === 'warning')

/** The control of a type, such as a section, for whoever gives it the published properties. */
export function publishControl(Control: ComponentType<ControlProps>): ComponentType<ChildProps> {
  return function PublishedControl(given) {
    const record = recordOfChild(given)
    const tree = new ControlRecord({ children: [record] })
    const [isMarked, mark] = useMarks(given)
    const makeRoom = useRoomForMedia(liveRecords(tree), given.onControlAdd)
    const reportValue = (told: ControlRecord) => {
      const onActionDone = () => given.onEventTrigger?.(told.key, 'onValueChange')
      given.onValueChanged?.(told.key, told.value, findingsIn(told), onActionDone)
    }
    useReports(liveRecords(tree), given.validateForm, reportValue)
    const form = useStandIn(given, {
      onValueChanged(key, change, told) {
        const before = find(tree, key)
        if (!before) return
        const next = told ? withTold(before, change, told) : withChange(before, change)
        mark()
        if (!('value' in change)) return given.onValueChanged?.(key, next.value)
        reportValue(next)
        makeRoom(next, true)
      },
      onControlRemove: key => given.onControlRemove?.(key),
      onEventTrigger: (key, eventName) => given.onEventTrigger?.(key, eventName),
    })
    // A fresh one whenever the host draws it: sections then follow what it says.
    const collapse = useMemo(() => (given.collapse === undefined ? undefined : { collapsed: given.collapse }), [given])
    return (
      <StandIn form={form}>
        <MarksContext value={isMarked}>
          <Control
            metadata={record.control ?? given.metadata}
            record={record}
            enabled={record.enabled}
            hasErrors={isMarked && hasErrors(record)}
            hasWarnings={isWarned(record)}
            showAddMore={record.showAddMore && Boolean(given.showAddMore)}
            showRemove={record.showAddMore && Boolean(given.showRemove)}
            collapse={collapse}
          />
        </MarksContext>
      </StandIn>
    )
  }
}

/** The control of a datatype or handler, which its `concept` names, for whoever gives it the published properties. */
export function publishDatatype(
  Control: ComponentType<ValueControlProps>,
  concept: Concept,
): ComponentType<DatatypeProps> {
  const isNumber = concept.datatype === 'Numeric'
  return function PublishedDatatype(given) {
    const record = recordOfValue(given, concept)
    const [isMarked, mark] = useMarks(given)
    const makeRoom = useRoomForMedia([record], given.onControlAdd)
    useReports([record], given.validateForm, (told, isFirst) => {
      const onMount = isNumber && isFirst ? ([true] as const) : []
      given.onChange?.(told.value.value, findingsIn(told), ...onMount)
    })
    const change: HostForm['onValueChanged'] = (_, changed, told) => {
      const next = told ? withTold(record, changed, told) : withChange(record, changed)
      mark()
      given.onChange?.(next.value.value, findingsIn(next))
      makeRoom(next, true)
    }
    const form = useStandIn(given, { onValueChanged: change, onControlRemove: () => {}, onEventTrigger: () => {} })
    return (
      <StandIn form={form}>
        <Control
          metadata={record.control as NonNullable<typeof record.control>}
          record={record}
          value={given.value}
          enabled={record.enabled}
          hasErrors={isMarked && hasErrors(record)}
          hasWarnings={isWarned(record)}
          onChange={(value, told) => change(record.key, { value }, told)}
        />
      </StandIn>
    )
  }
}
