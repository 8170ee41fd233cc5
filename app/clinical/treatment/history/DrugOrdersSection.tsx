import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { SectionConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import { titleTranslate } from '../../../common/i18n/titleTranslate'
import { useTranslate } from '../../../common/page/translation'
import { classNames } from '../../../common/ui/classNames'
import { FoldingCard } from '../../../common/ui/folding'
import { Notes, NotesButton } from '../parts'
import { COLUMNS, columnsOf } from './sectionColumns'

/** What a section leaves to those who place it. */
export interface RowParts {
  name: (line: Line) => ReactNode
  buttons: (line: Line) => ReactNode
  below?: (line: Line) => ReactNode
}

const Row = observer(({ line, columns, parts }: { line: Line; columns: readonly string[]; parts: RowParts }) => {
  const [showsNotes, setShowsNotes] = useState(false)
  const below = parts.below?.(line)
  return (
    <tbody className={classNames(line.isBeingEdited && 'edited', line.isMarkedForDiscontinue && 'marked')}>
      <tr>
        {columns.map(name => (
          <td key={name} className={name} title={name === 'drugName' ? line.getDrugOrderName() : undefined}>
            {name === 'drugName' ? parts.name(line) : COLUMNS[name]?.[1](line)}
          </td>
        ))}
        <td className="actions">
          <div className="drug-buttons">
            {parts.buttons(line)}
            <NotesButton line={line} isOpen={showsNotes} onToggle={setShowsNotes} />
          </div>
        </td>
      </tr>
      {(showsNotes || below) && (
        <tr>
          <td colSpan={columns.length + 1}>
            {showsNotes && <Notes line={line} />}
            {below}
          </td>
        </tr>
      )}
    </tbody>
  )
})

export const DrugOrdersTable = observer(
  ({ config, lines, parts }: { config: SectionConfig; lines: readonly Line[]; parts: RowParts }) => {
    const translate = useTranslate()
    const columns = columnsOf(config.columns)
    return (
      <div className="scroll">
        <table className="drug-table">
          <thead>
            <tr>
              {columns.map(name => (
                <th key={name} scope="col">
                  {translate(config.columnHeaders?.[name] ?? COLUMNS[name]?.[0] ?? name)}
                </th>
              ))}
              <th scope="col" className="actions">
                {translate('MEDICATION_ACTIONS_KEY')}
              </th>
            </tr>
          </thead>
          {lines.map(line => (
            <Row key={line.key} {...{ columns, line, parts }} />
          ))}
        </table>
      </div>
    )
  },
)

export function DrugOrdersSection({ config, children }: { config: SectionConfig; children: ReactNode }) {
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(true)
  const title = titleTranslate(translate, config) || translate('MEDICATION_DRUG_ORDERS_KEY')
  return (
    <FoldingCard flush title={title} isOpen={isOpen} onToggle={setOpen}>
      {children}
    </FoldingCard>
  )
}
