/*
 * Lays out lab results as a grid of dates and tests inside a fold. The table of results supplies
 * the labels for both sides and the values for each pair, and the grid component calls back for
 * heads and cells. Whether the page is being printed decides which side becomes the rows and
 * whether long results are cut.
 */
import { Fragment } from 'react'
import { measurementText } from '../../domain/obs/writtenValue'
import type {
  DateLabel,
  ResultValue,
  TabularLabOrderResults,
  TestLabel,
} from '../../domain/results/tabularLabOrderResults'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { CutValue } from '../frame/CutValue'
import { Fold } from '../frame/Fold'
import { isLong } from '../frame/isLong'
import { Measured } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { ValueGrid } from '../frame/ValueGrid'
import { Range, ReferredOut, ReportLink } from './labParts'
import { isValidResult } from './labResultsController'

/**
 * Without a valid result the text is false, which React renders as nothing, so the sign for a
 * referred-out test or the link to a report can stand alone.
 */
function valueIn({ result, abnormal, referredOut, uploadedFileName }: ResultValue, printing: boolean) {
  const text = isValidResult(result) && (
    <Measured isAbnormal={abnormal} short>
      {measurementText(result)}
    </Measured>
  )
  // Paper can't be unfolded, so a long result is cut on screen alone.
  const isCut = !printing && isLong(result)
  return (
    <>
      {referredOut && (
        <>
          <ReferredOut />{' '}
        </>
      )}
      {isCut ? <CutValue whole={text}>{text}</CutValue> : text}
      {uploadedFileName && <ReportLink file={uploadedFileName} />}
    </>
  )
}

const dateHead = ({ date }: DateLabel) => <span className="num">{DateUtil.formatDateWithoutTime(date)}</span>

const testHead = (test: TestLabel) => (
  <>
    {test.testName} <Range {...test} />
  </>
)

function Grid({ table }: { table: TabularLabOrderResults }) {
  const printing = usePrinting()
  const [dates, tests] = [table.getDateLabels(), table.getTestOrderLabels()]
  // One test may have several results on one date; each after the first starts on a new line.
  const cell = (date: DateLabel, test: TestLabel) =>
    table.getResult(date, test).map((value, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the values never change places.
      <Fragment key={place}>
        {place > 0 && <br />}
        {valueIn(value, printing)}
      </Fragment>
    ))
  // The cell function takes the date first in both layouts, so the turned grid, which passes the
  // test first, has to swap the arguments.
  if (printing)
    return (
      <ValueGrid
        rows={tests}
        rowHead={testHead}
        columns={dates}
        columnHead={dateHead}
        cell={(test, date) => cell(date, test)}
      />
    )
  return (
    <div className="lab-grid">
      <ValueGrid
        rows={dates}
        rowHead={dateHead}
        columns={tests}
        columnHead={testHead}
        cell={cell}
        cellClass={(date, test) => (table.hasUploadedFiles(date, test) ? 'has-file' : undefined)}
      />
    </div>
  )
}

/** Dates against tests. On paper it is turned. */
export const InvestigationChart = ({ accessions }: { accessions: TabularLabOrderResults }) => (
  <Fold head={useTranslate()('INVESTIGATION_CHART_KEY')}>
    <Grid table={accessions} />
  </Fold>
)
