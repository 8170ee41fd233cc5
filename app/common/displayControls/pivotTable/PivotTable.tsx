import { observer } from 'mobx-react-lite'
import { type Ref, useLayoutEffect, useState } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { CutValue } from '../frame/CutValue'
import { isLong } from '../frame/isLong'
import { Measured } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { ValueGrid } from '../frame/ValueGrid'
import { Hint } from '../hint/Hint'
import { type PivotInputs, PivotTableController, type Summary } from './pivotTableController'
import type { SummaryCells, SummaryConcept } from './pivotTableService'

/** So many dates never fit. */
const MANY_DATES = 12

interface TableProps {
  summary: Summary
  controller: PivotTableController
  ref: Ref<HTMLDivElement>
}

function Table({ summary: { concepts, dates }, controller, ref }: TableProps) {
  const printing = usePrinting()
  const { groupBy } = controller
  const corner = useTranslate()(groupBy)
  const dateHead = ([date]: Summary['dates'][number]) => (
    <>
      <span className="num">{DateUtil.formatDateWithoutTime(date)}</span>{' '}
      {groupBy !== 'visits' && <small>{DateUtil.formatTime(date)}</small>}
    </>
  )
  const conceptHead = (concept: SummaryConcept) => (
    <>
      {concept.name} <Hint conceptDetails={concept} /> <small>{concept.units}</small>
    </>
  )
  const cell = ({ fullName }: SummaryConcept, cells: SummaryCells) => {
    const { value, abnormal } = cells[fullName] ?? {}
    const text = (
      <Measured isAbnormal={abnormal === true} short>
        {controller.getColumnValue(value, fullName, printing)}
      </Measured>
    )
    return isLong(value) && !printing ? <CutValue whole={value}>{text}</CutValue> : text
  }
  if (printing)
    return (
      <ValueGrid
        corner={corner}
        rows={dates}
        rowHead={dateHead}
        columns={concepts}
        columnHead={conceptHead}
        cell={([, cells], concept) => cell(concept, cells)}
      />
    )
  return (
    <ValueGrid
      ref={ref}
      corner={corner}
      rows={concepts}
      rowHead={conceptHead}
      columns={dates}
      columnHead={dateHead}
      cell={(concept, [, cells]) => cell(concept, cells)}
    />
  )
}

/** Brings the latest dates into view as soon as the table stands. */
function ScrollButtons({ scroller, dates }: { scroller: HTMLElement; dates: number }) {
  const translate = useTranslate()
  const [isWide, setWide] = useState(false)
  useLayoutEffect(() => {
    scroller.scrollLeft = scroller.scrollWidth
    const observer = new ResizeObserver(() => setWide(scroller.scrollWidth > scroller.clientWidth))
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [scroller])
  const button = (key: string, icon: string, share: 0 | 1) => (
    <Button
      kind="quiet"
      icon={icon}
      title={translate(key)}
      aria-label={translate(key)}
      disabled={!isWide && dates < MANY_DATES}
      onClick={() => scroller.scrollTo({ left: share * scroller.scrollWidth, behavior: 'smooth' })}
    />
  )
  return (
    <span>
      {button('SCROLL_LEFT', 'fa-angle-double-left', 0)}
      {button('SCROLL_RIGHT', 'fa-angle-double-right', 1)}
    </span>
  )
}

const Pivot = widget(
  PivotTableController,
  observer(({ controller }: { controller: PivotTableController }) => {
    const { displayName, diseaseName, details, rotateInPrint, visitUuid, config } = controller.inputs
    const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
    const actions = scroller && (
      <ScrollButtons scroller={scroller} dates={controller.summary.value?.dates.length ?? 0} />
    )
    return (
      <ControlFrame
        title={displayName || diseaseName}
        details={details}
        actions={actions}
        load={controller.summary}
        concepts={controller.concepts}
        fromServer={controller.inputs.patientUuid}
        empty="NO_DATA_MESSAGE"
        latestVisits={visitUuid ? undefined : config?.numberOfVisits}
        rotateInPrint={rotateInPrint}
      >
        {summary => <Table summary={summary} controller={controller} ref={setScroller} />}
      </ControlFrame>
    )
  }),
)

/** Chosen findings, drugs and results by visit or encounter. Without settings it is nothing. */
export const PivotTable = (inputs: PivotInputs) => inputs.config && <Pivot {...inputs} />
