import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { list } from '../../page/model'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'

type Close = () => void

interface ConfirmBoxConfig {
  /** The message, and what each action does. The action decides when to close. */
  readonly scope: { readonly message: string; readonly [action: string]: string | ((close: Close) => unknown) }
  readonly actions: readonly string[]
  readonly className?: string
}

/** Opens a dialog with one button for each action, which shows the action's name in the language in force. */
export type ConfirmBox = ((config: ConfirmBoxConfig) => void) & { readonly open: ConfirmBoxConfig[] }

export function createConfirmBox(): ConfirmBox {
  const open = list<ConfirmBoxConfig>()
  return Object.assign((config: ConfirmBoxConfig) => void open.push(config), { open })
}

/**
 * Belongs into every screen that asks this way. A question goes with its screen: over the next patient's it would be
 * taken for hers.
 */
export const ConfirmBoxes = observer(() => {
  const { open } = useServices<{ confirmBox: ConfirmBox }>().confirmBox
  const translate = useTranslate()
  useEffect(() => () => void open.splice(0), [open])
  const config = open.at(-1)
  if (!config) return null
  const { scope, actions, className } = config
  const close = () => open.splice(0)
  const run = (action: string) => {
    const step = scope[action]
    if (typeof step === 'function') step(close)
  }
  const buttons = actions.map(action => (
    <Button key={action} id={action} danger={action === 'delete'} onClick={() => run(action)}>
      {translate(action)}
    </Button>
  ))
  return (
    <Dialog className={className} onClose={close} closeLabel={translate('DIALOG_CLOSE_KEY')} actions={buttons}>
      <p>{scope.message}</p>
    </Dialog>
  )
})
