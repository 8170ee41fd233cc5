import { type ReactNode, useState } from 'react'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { singlePress } from '../../../common/ui/singlePress'

interface NotedRowProps {
  /** What the row is about, for the name of its button. */
  name: string | undefined
  /** Opens below the row. Without it the row has no button. */
  note?: ReactNode
  /** The cells. */
  children: ReactNode
}

export function NotedRow({ name, note, children }: NotedRowProps) {
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <tr className={isOpen ? 'open' : undefined}>
        {children}
        <td className="opener">
          {note && (
            <Button
              kind="quiet"
              className="sign"
              icon="fa-comment"
              aria-label={translate('CLINICAL_SUMMARY_SHOW_NOTES_KEY', { name })}
              aria-expanded={isOpen}
              onClick={singlePress(() => setOpen(!isOpen))}
            />
          )}
        </td>
      </tr>
      {isOpen && (
        <tr className="note">
          <td colSpan={4}>{note}</td>
        </tr>
      )}
    </>
  )
}

/** The last is that of the buttons. */
export const Columns = () => (
  <colgroup>
    <col className="name" />
    <col />
    <col className="mark" />
    <col className="opener" />
  </colgroup>
)

export const NotedTable = ({ heads, children }: { heads: readonly string[]; children: ReactNode }) => (
  <table>
    <Columns />
    <thead>
      <tr>
        {heads.map((head, index) => (
          <th key={head} scope="col" colSpan={index === heads.length - 1 ? 5 - heads.length : 1}>
            {head}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
)
