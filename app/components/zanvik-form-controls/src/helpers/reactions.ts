import type { ControlRecord } from './ControlRecord'
import { add, latestOfEach, liveRecords, update } from './ControlRecordTreeMgr'
import { hasErrors } from './findings'
import { isFurtherInstance } from './formNamespace'
import { isComplexMediaConcept } from './media/media'
import { isSameValue } from './values'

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

const isSaved = ({ dataSource: item }: ControlRecord): boolean =>
  Boolean(item && ('obsList' in item ? item.obsList.some(({ uuid }) => uuid) : item.uuid))

/**
 * To open a form changes nothing in it: a script that counts the weeks until today would write over what was right on the
 * day of the visit. So what was `saved` keeps its value, unless the scripts hide it.
 */
export const withSavedValues = (saved: ControlRecord, opened: ControlRecord): ControlRecord =>
  liveRecords(saved)
    .filter(record => record.value.value !== undefined && isSaved(record))
    .reduce(
      (tree, { key, value }) =>
        update(tree, key, now =>
          now.hidden || isSameValue(now.value.value, value.value) ? now : now.merge({ value }),
        ),
      opened,
    )
