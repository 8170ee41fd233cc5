import { ControlRows } from '../../ControlRows'
import type { ControlProps } from '../../controlProps'
import { useForm } from '../../formContext'

/** Observations side by side below column headers. */
export function Table({ metadata: { label, columnHeaders, controls }, record, enabled }: ControlProps) {
  const { translate } = useForm()
  return (
    <div>
      <strong className="table-header">{label && translate(label)}</strong>
      <div className="table-controls">
        <div className="header">
          {columnHeaders?.map((header, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column has nothing else to be known by, and never moves.
            <div key={column} className="control-wrapper-content">
              <strong>{translate(header)}</strong>
            </div>
          ))}
        </div>
        <div>
          <ControlRows controls={controls} records={record.children} enabled={enabled} isInTable />
        </div>
      </div>
    </div>
  )
}
