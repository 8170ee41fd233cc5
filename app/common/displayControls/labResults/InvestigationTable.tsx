/*
 * Lists lab results accession by accession, each in a fold with its own table. The settings are
 * handed down through the components and decide which lines, details and notes appear. Sample time
 * and notes are read from the first test of an accession and stand for the whole of it.
 */
import { useState } from 'react'
import { measurementText } from '../../domain/obs/writtenValue'
import { useTranslate } from '../../page/translation'
import { Toggle } from '../../uiHelper/behaviours/Toggle'
import { DateUtil } from '../../util/dates/dateUtil'
import { Fold } from '../frame/Fold'
import { Line, Remark } from '../frame/Line'
import { Measured } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { Range, ReferredOut, ReportLink } from './labParts'
import { isValidResult, type LabLine, type LabSettings, shownLines } from './labResultsController'

function InvestigationTableRow({ test, params }: { test: LabLine; params: LabSettings }) {
  // A panel gives just a heading row with its name. Its tests come as lines of their own and are
  // marked by panelName.
  if (test.isPanel)
    return (
      <tbody>
        <tr>
          <th scope="rowgroup" colSpan={3}>
            {test.orderName}
          </th>
        </tr>
      </tbody>
    )
  const { testName, result, abnormal, referredOut, uploadedFileName: file, notes, provider } = test
  // Empty parts are filtered out, so a missing provider leaves the date alone without a dangling
  // dot.
  const signature = [DateUtil.formatDateWithoutTime(test.accessionDateTime), provider].filter(Boolean).join(' · ')
  const name = (
    <>
      {testName} <Range {...test} />
    </>
  )
  return (
    <Line
      cells={2}
      className={test.panelName ? 'in-panel' : undefined}
      note={notes}
      signature={signature}
      offersDetails={params.showDetailsButton}
    >
      <td className="test">{file ? <ReportLink file={file}>{name}</ReportLink> : name}</td>
      <td>
        {referredOut && <ReferredOut />}{' '}
        {isValidResult(result) && <Measured isAbnormal={abnormal}>{measurementText(result)}</Measured>}
        {file && <ReportLink file={file} />}
      </td>
    </Line>
  )
}

function Lines({ accession, params }: { accession: readonly LabLine[]; params: LabSettings }) {
  const translate = useTranslate()
  // The settings may filter out all lines of an accession. A sentence then says so, since an empty
  // table would look like missing results.
  const lines = shownLines(accession, params)
  if (!lines.length) return <p className="sentence soft">{translate('LAB_NOTHING_ABNORMAL_KEY')}</p>
  return (
    <table className="lines">
      {lines.map((line, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a test may have been made twice, and the lines never change places.
        <InvestigationTableRow key={place} test={line} params={params} />
      ))}
    </table>
  )
}

/**
 * The first line may be a panel, in which case its first test is taken; a line without tests
 * stands for itself. An empty accession gives undefined, which the callers allow for.
 */
const firstTestOf = ([first]: readonly LabLine[]) => first?.tests?.[0] ?? first

function Accession({
  accession,
  params,
  isFirst,
}: {
  accession: readonly LabLine[]
  params: LabSettings
  isFirst: boolean
}) {
  const translate = useTranslate()
  const printing = usePrinting()
  // Notes start open on paper, where nobody can press the button. The state takes this value at
  // the first render and doesn't follow a later change of printing.
  const [showsNotes, setShowsNotes] = useState(printing)
  const first = firstTestOf(accession)
  const notes = first?.accessionNotes ?? []
  const head = `${translate(printing ? 'Sample at' : 'Accession at')} ${DateUtil.formatDateWithTime(first?.accessionDateTime) ?? ''}`
  // The comparison with 0 matters: a bare notes.length would render a "0" when there are no notes.
  const button = notes.length > 0 && params.showAccessionNotes && (
    <Toggle className="button quiet" value={showsNotes} onChange={setShowsNotes}>
      {translate('Notes')}
    </Toggle>
  )
  const below =
    showsNotes &&
    notes.map(({ text, providerName }) => (
      <Remark key={`${providerName} ${text}`} note={text} signature={providerName} />
    ))
  return (
    <Fold head={head} actions={button} below={below} startsOpen={isFirst}>
      <Lines accession={accession} params={params} />
    </Fold>
  )
}

/** The results sample by sample, the newest open. */
export const InvestigationTable = ({
  accessions,
  params,
}: {
  /**
   * Nothing is sorted here: the first accession is the one that starts open, so the list must
   * arrive with the newest first.
   */
  accessions: readonly (readonly LabLine[])[]
  params: LabSettings
}) =>
  accessions.map((accession, place) => (
    <Accession
      key={firstTestOf(accession)?.accessionUuid ?? place}
      accession={accession}
      params={params}
      isFirst={place === 0}
    />
  ))
