import { type ConceptSetUi, isOn } from '../../common/conceptSet/concepts/conceptSetUi'
import { type Observations, standing } from '../../common/domain/merge/observations/observationContent'
import type { ObservationRecord } from '../../common/records/encounter'

/** Of answers a field may take several, and one may be a default that nobody has chosen. */
function canStandBesideAnother({ concept, value }: ObservationRecord, settings: ConceptSetUi): boolean {
  const { allowAddMore, isTabular, multiple } = settings[concept.name ?? ''] ?? {}
  const isAnswer = typeof value === 'object' && value !== null
  return isAnswer || isOn(allowAddMore) || Boolean(isTabular || multiple)
}

/**
 * Another window may have `recorded` something since the page was opened. What was entered in the same field corrects
 * that, as it would on a page opened now: a fee that stood twice would be paid twice.
 */
export function overRecorded(entered: Observations, recorded: Observations, settings: ConceptSetUi): Observations {
  return entered.map(entry => {
    const isAlike = ({ concept, formFieldPath }: ObservationRecord) =>
      concept.uuid === entry.concept.uuid && (formFieldPath || '') === (entry.formFieldPath || '')
    const [earlier, ...others] = standing(recorded).filter(isAlike)
    const isOnly = others.length === 0 && entered.filter(isAlike).length === 1
    if (!earlier || !isOnly || canStandBesideAnother(entry, settings)) return entry
    const groupMembers = overRecorded(entry.groupMembers ?? [], earlier.groupMembers ?? [], settings)
    return { ...entry, uuid: earlier.uuid, groupMembers }
  })
}
