import { useContext, useEffect, useEffectEvent, useRef, useState } from 'react'
import { FormContext, MarksContext } from '../components/formContext'
import type { ControlRecord } from '../helpers/ControlRecord'
import { getFindings, hasErrors } from '../helpers/findings'
import { isFurtherInstance } from '../helpers/formNamespace'
import { isComplexMediaConcept } from '../helpers/media/media'
import { reportingRecords } from '../helpers/reactions'

/**
 * A host learns what is wrong from its controls: each tells its value as it comes into view, and again when that or what
 * is found in it has changed.
 */
export function useReports(
  records: readonly ControlRecord[],
  validateForm: boolean | undefined,
  report: (record: ControlRecord, isFirst: boolean) => void,
): void {
  const told = useRef(new Map<string, string>())
  const tell = useEffectEvent(() => {
    for (const record of records) {
      const before = told.current.get(record.key)
      const content = JSON.stringify([record.value.value, getFindings(record)])
      if (before === content) continue
      told.current.set(record.key, content)
      const isFirst = before === undefined
      const isMedia = isComplexMediaConcept(record.control?.concept)
      const isDue = isFirst ? reportingRecords([record], validateForm).length > 0 : !isMedia || hasErrors(record)
      if (isDue) report(record, isFirst)
    }
  })
  // Whenever the page begins to check its form, every control counts as just shown.
  useEffect(() => {
    if (validateForm) told.current.clear()
  }, [validateForm])
  useEffect(() => tell())
}

/**
 * Error marks are seen with those of the form around a control. Without one, they are once the person, or the host with
 * other properties, has come back to it.
 */
export function useMarks<Props extends { readonly formFieldPath?: string; readonly validate?: boolean }>(given: Props) {
  const [first] = useState(given)
  const [isTouched, setTouched] = useState(false)
  const isAlone = !useContext(FormContext)
  const isFormMarked = useContext(MarksContext)
  const isMarked =
    isFormMarked ||
    isTouched ||
    (isAlone && given.validate && given !== first) ||
    isFurtherInstance(given.formFieldPath ?? '-0')
  return [isMarked, () => setTouched(true)] as const
}
