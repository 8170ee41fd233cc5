import type { ControlRecord } from './ControlRecord'
import { add, latestOfEach, liveRecords } from './ControlRecordTreeMgr'
import { hasErrors } from './findings'
import { isFurtherInstance } from './formNamespace'
import { isComplexMediaConcept } from './media/media'

/** Controls whose scripts run as they come into view: what they hold counts as just given. */
export const reportingRecords = (records: readonly ControlRecord[], validateForm = false): ControlRecord[] =>
  records.filter(record => {
    const { control, value, formFieldPath } = record
    if (control?.type !== 'obsControl' || isComplexMediaConcept(control.concept)) return false
    return validateForm || value.value !== undefined || (isFurtherInstance(formFieldPath) && hasErrors(record))
  })

export const isRepeatedMedia = (record: ControlRecord | undefined): boolean =>
  Boolean(record?.showAddMore) && isComplexMediaConcept(record?.control?.concept)

/** Pictures and films that may be repeated have no add button: an empty one always follows the last. */
export const withRoomForMedia = (
  tree: ControlRecord,
  records: readonly ControlRecord[] = liveRecords(tree),
): ControlRecord =>
  latestOfEach(records.filter(isRepeatedMedia))
    .filter(({ value }) => value.value)
    .reduce((grown, { key }) => add(grown, key), tree)
