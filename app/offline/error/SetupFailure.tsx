import { observer } from 'mobx-react-lite'
import type { MessagingService } from '../../common/page/messages'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Dialog } from '../../common/ui/Dialog'

/** Ends a setup that did not succeed. The page's messages lie behind it, so it repeats them. */
export const SetupFailure = observer(({ onOk }: { onOk: () => unknown }) => {
  const { messagingService } = useServices<{ messagingService: MessagingService }>()
  const translate = useTranslate()
  const ok = (
    <Button kind="main" onClick={onOk}>
      OK
    </Button>
  )
  return (
    <Dialog actions={ok}>
      <p>Initial sync failed. Please contact system administrator.</p>
      {messagingService.messages.error.map(({ value }) => (
        <p key={value} className="soft">
          {translate(value)}
        </p>
      ))}
    </Dialog>
  )
})
