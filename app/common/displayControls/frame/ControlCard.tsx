import { type ReactNode, type Ref, useState } from 'react'
import { classNames } from '../../ui/classNames'
import { Icon } from '../../ui/Icon'
import { ControlDialog } from './ControlDialog'
import { usePrinting } from './printing'
import './controls.css'
import printStyles from './print.css?raw'

/** The dialog that a control's title opens. Its content is made, and loads, only then. */
export interface Details {
  readonly title: string
  readonly content: ReactNode
}

/** What the one who places a control may say about its frame. */
export interface Heading {
  id?: string
  title?: string
  details?: Details
  /** Where the title leads to another screen, in place of a dialog. */
  onOpen?: () => void
}

export interface ControlCardProps extends Heading {
  /** Beside the title, on the screen only. */
  actions?: ReactNode
  className?: string
  /** On paper it gets a page of its own, turned a quarter. */
  rotateInPrint?: boolean
  ref?: Ref<HTMLElement>
}

function Title({ title, onOpen, isDialog }: { title: string; onOpen?: () => void; isDialog: boolean }) {
  if (!onOpen) return <h2 className="grow">{title}</h2>
  return (
    <h2 className="grow">
      <button
        type="button"
        className="plain title-button"
        aria-haspopup={isDialog ? 'dialog' : undefined}
        onClick={onOpen}
      >
        {title}
        <Icon name={isDialog ? 'fa-external-link' : 'fa-arrow-right'} />
      </button>
    </h2>
  )
}

/** The place of a control. A print has none of the page's styles, so there it brings its own. */
export function ControlCard(properties: ControlCardProps & { children: ReactNode }) {
  const { title, details, actions, id, className, rotateInPrint, ref, children } = properties
  const printing = usePrinting()
  const [isOpen, setOpen] = useState(false)
  const open = details ? () => setOpen(true) : properties.onOpen
  const heading = title || details?.title
  return (
    <>
      <section ref={ref} id={id} className={classNames('card control', rotateInPrint && 'rotated', className)}>
        {printing && <style>{printStyles}</style>}
        {heading && (
          <header>
            <Title title={heading} isDialog={Boolean(details)} onOpen={printing ? undefined : open} />
            {!printing && actions}
          </header>
        )}
        <div className="control-body">{children}</div>
      </section>
      {isOpen && details && (
        <ControlDialog title={details.title} onClose={() => setOpen(false)}>
          {details.content}
        </ControlDialog>
      )}
    </>
  )
}
