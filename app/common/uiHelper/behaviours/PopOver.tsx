import { type ComponentProps, createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { singlePress } from '../../ui/singlePress'

interface PopOverState {
  readonly open: boolean
  toggle(): void
}

const PopOverContext = createContext<PopOverState>({ open: false, toggle: () => undefined })

/** Wrapper of the pages on which a press anywhere else closes every pop-over. */
const PAGE_WRAPPER = '.reg-wrapper'

interface ZkPopOverProps {
  /** Any press closes it, also one on its own targets. Otherwise its trigger does, or the Escape key. */
  autoclose?: boolean
  children: ReactNode
}

/** Holds a trigger and the targets that it shows and hides. */
export function ZkPopOver({ autoclose = false, children }: ZkPopOverProps) {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    if (!open) return
    const close = ({ target }: MouseEvent) => {
      if (autoclose || (target instanceof Element && target.closest(PAGE_WRAPPER))) setOpen(false)
    }
    const closeByKey = ({ key }: KeyboardEvent) => key === 'Escape' && setOpen(false)
    document.addEventListener('click', close)
    document.addEventListener('keydown', closeByKey)
    return () => {
      document.removeEventListener('click', close)
      document.removeEventListener('keydown', closeByKey)
    }
  }, [open, autoclose])
  const state = useMemo(() => ({ open, toggle: () => setOpen(now => !now) }), [open])
  return <PopOverContext value={state}>{children}</PopOverContext>
}

/** The opening press goes no further, so no other pop-over closes by it. */
export function ZkPopOverTrigger({ children, ...attributes }: Omit<ComponentProps<'button'>, 'onClick'>) {
  const { open, toggle } = useContext(PopOverContext)
  return (
    <button
      type="button"
      {...attributes}
      aria-expanded={open}
      onClick={singlePress(event => {
        if (!open) event.stopPropagation()
        toggle()
      })}
    >
      {children}
    </button>
  )
}

export function ZkPopOverTarget({ children, ...attributes }: ComponentProps<'div'>) {
  return (
    <div {...attributes} hidden={!useContext(PopOverContext).open}>
      {children}
    </div>
  )
}
