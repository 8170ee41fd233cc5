/*
 * Small pieces shared by the chart and the table of lab results: the normal range with its unit,
 * the sign for a test that was referred out, and the link to an uploaded report.
 */
import type { ReactNode } from 'react'
import { measurementText } from '../../domain/obs/writtenValue'
import { hasRange, type TestLabel } from '../../domain/results/tabularLabOrderResults'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Icon } from '../../ui/Icon'
import { reportUrl } from '../../uiHelper/display/storedFiles'
import { Sign } from '../frame/marks'
import type { Uses } from '../frame/services'

/** A range may be left out, but never the unit: a number means nothing without it. */
export function Range(test: Omit<TestLabel, 'index'>) {
  const { minNormal, maxNormal, testUnitOfMeasurement } = test
  // Either part may be missing, and trim removes the gap it leaves: with no range and the unit
  // "kg" the text is "kg", not " kg".
  const range = hasRange(test) ? `(${measurementText(minNormal)} - ${measurementText(maxNormal)})` : ''
  return <small className="soft num">{`${range} ${testUnitOfMeasurement ?? ''}`.trim()}</small>
}

export const ReferredOut = () => (
  <span className="tag">
    <Sign label={useTranslate()('LAB_REFERRED_OUT_KEY')}>R</Sign>
  </span>
)

/** Without a text of its own it is a paper clip. */
export function ReportLink({ file, children }: { file: string; children?: ReactNode }) {
  const { constants } = useServices<Uses<'constants'>>()
  // The label is read out just for the bare clip. When there is content, such as a test's name,
  // that names the link, and a label would hide it from screen readers.
  const label = useTranslate()('LAB_REPORT_KEY')
  return (
    <a
      href={reportUrl(constants, file)}
      target="_blank"
      rel="noopener"
      className={children ? undefined : 'clip'}
      aria-label={children ? undefined : label}
    >
      {children ?? <Icon name="fa-paperclip" />}
    </a>
  )
}
