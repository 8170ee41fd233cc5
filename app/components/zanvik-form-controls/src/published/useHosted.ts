import { useContext, useEffect, useMemo, useRef } from 'react'
import { FormContext, useSurroundings } from '../components/formContext'
import { ControlRecord } from '../helpers/ControlRecord'
import { find, liveRecords } from '../helpers/ControlRecordTreeMgr'
import { formRequests } from '../helpers/media/FormRequests'
import { isComplexMediaConcept } from '../helpers/media/media'
import { withChange } from '../helpers/values'
import { type HostForm, withTold } from './HostContainer'
import { hostServices } from './host'
import type { ChildProps } from './properties'
import { useMarks, useReports } from './useReports'

type Given = Pick<
  ChildProps,
  | 'formFieldPath'
  | 'patientUuid'
  | 'validate'
  | 'validateForm'
  | 'showNotification'
  | 'onControlAdd'
  | 'onControlRemove'
  | 'onEventTrigger'
>

interface Tell {
  value(record: ControlRecord, isFirst?: boolean): void
  /** A note, or a mark of abnormality, without a new value. */
  remark?(record: ControlRecord): void
}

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

/**
 * For an instance whose values its host keeps: what stands in the place of the form around it, and whether its error marks
 * are to be seen.
 */
export function useHosted(given: Given, record: ControlRecord, tell: Tell): [form: HostForm, isMarked: boolean] {
  const { patientUuid, validateForm, showNotification, onControlAdd, onControlRemove, onEventTrigger } = given
  const around = useContext(FormContext)
  const { translate } = useSurroundings()
  const requests = useMemo(() => around ?? formRequests(hostServices(), patientUuid), [around, patientUuid])
  const tree = new ControlRecord({ children: [record] })
  const [isMarked, mark] = useMarks(given)
  const makeRoom = useRoomForMedia(liveRecords(tree), onControlAdd)
  useReports(liveRecords(tree), validateForm, tell.value)

  const onValueChanged: HostForm['onValueChanged'] = (key, change, told) => {
    const before = find(tree, key)
    if (!before) return
    const next = told ? withTold(before, change, told) : withChange(before, change)
    mark()
    if (!('value' in change)) return tell.remark?.(next)
    tell.value(next)
    makeRoom(next, true)
  }
  const form: HostForm = {
    // A host learns of a file with its path.
    awaitFile: () => () => {},
    awaitName: () => {},
    ...requests,
    translate,
    shared: { patientUuid, validateForm },
    onValueChanged,
    onFieldLeft: () => {},
    showNotification: (message, type) => showNotification?.(message, type),
    onControlAdd: (key, isNotificationShown) => onControlAdd?.(key, isNotificationShown),
    onControlRemove: key => onControlRemove?.(key),
    onEventTrigger: (key, eventName) => onEventTrigger?.(key, eventName),
  }
  return [form, isMarked]
}
