import { type ReactNode, useState } from 'react'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { singlePress } from '../../ui/singlePress'
import { usePrinting } from './printing'

interface Remarks {
  /** As somebody wrote it. It always shows, with the signature below it. */
  note?: string | null
  /** Who and when. Without a note it shows on request. */
  signature?: ReactNode
  offersDetails?: unknown
  printsSignature?: boolean
}

export const Remark = ({ note, signature }: Pick<Remarks, 'note' | 'signature'>) => (
  <div className="remark">
    {note && (
      <p className="written">
        <bdi>{note}</bdi>
      </p>
    )}
    {signature && <p className="soft small">{signature}</p>}
  </div>
)

/** The details button of a line, and what stands below the line. */
export function useRemarks({ note, signature, offersDetails, printsSignature }: Remarks) {
  const translate = useTranslate()
  const printing = usePrinting()
  const [isOpen, setOpen] = useState(false)
  const button = Boolean(offersDetails) && !note && !printing && (
    <Button
      kind="quiet"
      className="details"
      icon={isOpen ? 'fa-angle-up' : 'fa-angle-down'}
      aria-label={translate('SHOW_DETAILS_KEY')}
      aria-expanded={isOpen}
      onClick={singlePress(() => setOpen(!isOpen))}
    />
  )
  const isShown = Boolean(note || (signature && (isOpen || (printing && printsSignature))))
  return { button, remark: isShown && <Remark note={note} signature={signature} /> }
}

interface LineProps extends Remarks {
  /** How many cells the line has. */
  cells: number
  className?: string
  children: ReactNode
}

/** One record in a table of class "lines": its cells, and its remarks below them. */
export function Line({ cells, className, children, ...remarks }: LineProps) {
  const { button, remark } = useRemarks(remarks)
  return (
    <tbody className={className}>
      <tr>
        {children}
        {button && <td className="with-button">{button}</td>}
      </tr>
      {remark && (
        <tr>
          <td colSpan={cells + 1} className="with-remark">
            {remark}
          </td>
        </tr>
      )}
    </tbody>
  )
}
