import { memo, useContext, useDeferredValue, useMemo } from 'react'
import type { Collapse, ControlDefinition, ControlProps } from '../contracts'
import type { ControlRecord } from '../helpers/ControlRecord'
import { getGroupedControls, getInstances, type Instance } from '../helpers/controlsParser'
import { hasErrors, hasWarnings } from '../helpers/findings'
import { isCreateByAddMore } from '../helpers/formNamespace'
import { componentStore } from '../registry'
import { MarksContext } from './formContext'

interface Level {
  readonly enabled: boolean
  readonly collapse?: Collapse
  readonly isInTable?: boolean
}

interface ControlRowsProps extends Level {
  readonly controls: readonly ControlDefinition[] | undefined
  readonly records: Iterable<ControlRecord> | undefined
}

/** About as many fields as a screen holds. */
const FIRST_FIELDS = 15

const countFields = (controls: readonly ControlDefinition[]): number =>
  controls.reduce((count, { controls: inside }) => count + (inside ? countFields(inside) : 1), 0)

/** The rows that a long form shows at once, while those below are still being drawn. */
function firstRows(rows: ControlDefinition[][]): ControlDefinition[][] {
  let fields = 0
  const end = rows.findIndex(row => {
    fields += countFields(row)
    return fields >= FIRST_FIELDS
  })
  return end < 0 || end === rows.length - 1 ? rows : rows.slice(0, end + 1)
}

/** One level of a form: its controls in their rows and columns, each with all its instances. */
export function ControlRows({ controls = [], records = [], ...level }: ControlRowsProps) {
  const rows = useMemo(() => getGroupedControls(controls, 'row'), [controls])
  const instances = useMemo(() => getInstances(records), [records])
  const shown = useDeferredValue(rows, firstRows(rows))
  return shown.map(row => <Row key={row[0]?.id} controls={row} instances={instances} {...level} />)
}

interface RowProps extends Level {
  readonly controls: readonly ControlDefinition[]
  readonly instances: ReadonlyMap<string, readonly Instance[]>
}

function Row({ controls, instances, isInTable, enabled, collapse }: RowProps) {
  const columns = getGroupedControls(controls, 'column')
  const lone = isInTable && columns.length < 2 ? controls[0]?.properties.location.column : undefined
  return (
    <div className="form-builder-row">
      {lone !== undefined && lone !== 0 && <div className="form-builder-column form-builder-column-empty-left" />}
      {columns.flatMap(column =>
        column
          .filter(control => componentStore.getRegisteredComponent(control.type))
          .flatMap((control, index) =>
            (instances.get(String(control.id)) ?? []).map(instance => (
              <Cell key={instance.record.formFieldPath} {...instance} index={index} enabled={enabled && instance.record.enabled} collapse={collapse} />
            )),
          ),
      )}
      {lone === 0 && <div className="form-builder-column form-builder-column-empty-right" />}
    </div>
  )
}

interface CellProps extends Instance, Pick<ControlProps, 'enabled' | 'collapse'> {
  readonly index: number
}

/** Draws its control again only when something changed that this control can see. */
const Cell = memo(function Cell({ record, index, enabled, collapse, showAddMore, showRemove }: CellProps) {
  const marked = useContext(MarksContext) || isCreateByAddMore(record.formFieldPath)
  const shown = { record, enabled, collapse, showAddMore, showRemove, hasErrors: marked && hasErrors(record), hasWarnings: hasWarnings(record) }
  const Control = componentStore.getRegisteredComponent<ControlProps>(record.control?.type)
  const { location, sameLine } = record.control?.properties ?? {}
  const classes = ['form-builder-column', `form-builder-column-${location?.column}-index${index}`, record.hidden && 'hidden', sameLine && 'same-line']
  // biome-ignore lint/correctness/useExhaustiveDependencies: the values of `shown`, which is made anew each time.
  const control = useMemo(() => Control && <Control {...shown} />, [Control, ...Object.values(shown)])
  return <div className={classes.filter(Boolean).join(' ')}>{control}</div>
})
