import type { ComponentProps } from 'react'
import { useTranslate } from '../page/translation'
import { Button } from '../ui/Button'
import { Busy } from '../ui/Icon'

/** Starts a synchronisation, and shows that one is under way. */
export const SyncButton = ({ isBusy, ...attributes }: { isBusy: boolean } & ComponentProps<typeof Button>) => (
  <Button icon={isBusy ? undefined : 'fa-refresh'} disabled={isBusy} {...attributes}>
    {isBusy && <Busy />}
    {useTranslate()('HEADER_LABEL_SYNC_KEY')}
  </Button>
)
