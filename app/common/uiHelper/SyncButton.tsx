import type { ComponentProps } from 'react'
import { Button } from '../ui/Button'
import { Busy } from '../ui/Icon'

interface SyncButtonProps extends ComponentProps<typeof Button> {
  isBusy: boolean
}

/** Starts a synchronisation, and shows that one is under way. */
export function SyncButton({ isBusy, children, ...attributes }: SyncButtonProps) {
  return (
    <Button icon={isBusy ? undefined : 'fa-refresh'} disabled={isBusy} {...attributes}>
      {isBusy && <Busy />}
      {children}
    </Button>
  )
}
