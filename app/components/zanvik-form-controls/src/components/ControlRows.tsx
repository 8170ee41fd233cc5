import { memo, useContext, useMemo } from 'react'
import { classNames } from '../../../../common/ui/classNames'
import type { Collapse, ControlDefinition } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { getGroupedControls, type Instance, setupAddRemoveButtonsForAddMore } from '../helpers/controlsParser'
import { getFindings } from '../helpers/findings'
import { isFurtherInstance } from '../helpers/formNamespace'
import { groupBy } from '../helpers/groupBy'
import { componentFor, componentStore, holdPagesOwn } from '../registry'
import type { ControlProps } from './controlProps'
import { MarksContext } from './formContext'
import { useRefused } from './useRefused'
import { useRowsSoFar } from './useRowsSoFar'

interface Level {
  readonly enabled: boolean
  readonly collapse?: Collapse
  readonly isInTable?: boolean
}

interface ControlRowsProps extends Level {
  readonly controls: readonly ControlDefinition[] | undefined
  readonly records: Iterable<ControlRecord> | undefined
}

/** One level of a form: its controls in their rows and columns, each with all its instances. */
export function ControlRows({ controls = [], records = [], ...level }: ControlRowsProps) {
  const recordsById = groupBy(records, ({ control }) => control?.id)
  const recordsOf = (row: readonly ControlDefinition[]) => row.flatMap(({ id }) => recordsById.get(id) ?? [])
  const allRows = useMemo(() => getGroupedControls(controls, 'row'), [controls])
  const areWanted = useMemo(() => holdPagesOwn(controls), [controls])
  const rows = useRowsSoFar(allRows, row => countLines(recordsOf(row), level.collapse), areWanted)
  return rows.map(row => <Row key={row[0]?.id} controls={row} records={recordsOf(row)} {...level} />)
}

/** The least number of lines that instances take on the screen. */
function countLines(records: Iterable<ControlRecord>, collapse: Collapse | undefined): number {
  const inside = ({ children }: ControlRecord) =>
    children && !collapse?.collapsed ? countLines(children, collapse) : 0
  return [...records]
    .filter(({ active, hidden }) => active && !hidden)
    .reduce((lines, record) => lines + 1 + inside(record), 0)
}

interface RowProps extends Level {
  readonly controls: readonly ControlDefinition[]
  readonly records: readonly ControlRecord[]
}

const isSameRow = (one: RowProps, other: RowProps): boolean =>
  (['controls', 'enabled', 'collapse', 'isInTable'] as const).every(name => one[name] === other[name]) &&
  one.records.length === other.records.length &&
  one.records.every((record, position) => record === other.records[position])

const Row = memo(function Row({ controls, records, isInTable, enabled, collapse }: RowProps) {
  const columns = getGroupedControls(controls, 'column')
  const hasFreeSide = isInTable && columns.length < 2
  const standsLeft = Number(controls[0]?.properties.location.column) === 0
  const cellsOf = (control: ControlDefinition, index: number) =>
    setupAddRemoveButtonsForAddMore(records.filter(record => record.control?.id === control.id)).map(instance => (
      <Cell
        key={instance.record.key}
        {...instance}
        metadata={control}
        index={index}
        enabled={enabled && instance.record.enabled}
        collapse={control.controls && collapse}
      />
    ))
  return (
    <div className="form-builder-row">
      {hasFreeSide && !standsLeft && <div className="form-builder-column form-builder-column-empty-left" />}
      {columns.flatMap(column =>
        column.filter(({ type }) => componentStore.getRegisteredComponent(type)).flatMap(cellsOf),
      )}
      {hasFreeSide && standsLeft && <div className="form-builder-column form-builder-column-empty-right" />}
    </div>
  )
}, isSameRow)

interface CellProps extends Instance, Pick<ControlProps, 'metadata' | 'enabled' | 'collapse'> {
  /** Its place among the controls that share its row and column. */
  readonly index: number
}

const Cell = memo(function Cell({ index, ...props }: CellProps) {
  const { record, metadata } = props
  const { location, sameLine } = metadata.properties
  const isMarked = useContext(MarksContext) || isFurtherInstance(record.formFieldPath)
  const refused = useRefused(record)
  const types = getFindings(record).map(({ type }) => type)
  return (
    <div
      className={classNames(
        'form-builder-column',
        `form-builder-column-${location.column}-index${index}`,
        record.hidden && !refused && 'hidden',
        sameLine && 'same-line',
      )}
    >
      <Control {...props} hasErrors={isMarked && types.includes('error')} hasWarnings={types.includes('warning')} />
    </div>
  )
})

/** Apart from its cell, so that the first change of a form draws only the controls that get a mark by it. */
const Control = memo(function Control(props: ControlProps) {
  const Registered = componentFor<ControlProps>('control', props.metadata.type)
  return Registered && <Registered {...props} />
})
