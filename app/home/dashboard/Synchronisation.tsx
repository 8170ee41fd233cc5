/*
 * Shows how synchronisation stands and lets the person start a run. The controller works out the
 * text, the explanation and the faults; the code here turns them into notices, colours and
 * buttons. A press on the button goes to `controller.sync()`, and the observers redraw when the
 * resulting status arrives.
 */
import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../common/page/translation'
import { LinkButton } from '../../common/ui/Button'
import { Notice } from '../../common/ui/Notice'
import { Card } from '../../common/ui/page'
import { SyncButton } from '../../common/uiHelper/SyncButton'
import type { DashboardController } from './dashboardController'

interface Parts {
  controller: DashboardController
}

/**
 * Keyed by what `getStatusStyleCode` answers. A run in progress gets a notice without a kind, as
 * does a status that is not loaded yet.
 */
const KINDS = { success: 'good', pending: 'wait', fail: 'bad', inProgress: undefined } as const

const Status = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { explanationKey, syncStatusMessage } = controller
  const style = controller.getStatusStyleCode()
  // An explanation outranks the style. After an offline run with nothing waiting the text says
  // "failed", so the style is 'fail', yet its explanation makes the notice 'wait' instead of
  // 'bad'.
  const kind = explanationKey ? 'wait' : style && KINDS[style]
  return (
    <Notice kind={kind} role="status">
      <p className="sync-status">{translate(syncStatusMessage)}</p>
      {explanationKey && <p>{translate(explanationKey)}</p>}
    </Notice>
  )
})

export const Synchronisation = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { clockFault, errorsInSync, isBusy, lastSyncTime } = controller
  const actions = (
    <>
      {errorsInSync && (
        <LinkButton kind="quiet" danger icon="fa-warning" href="#/errorLog">
          {translate('Error logs')}
        </LinkButton>
      )}
      <SyncButton isBusy={isBusy} onClick={() => controller.sync()}>
        {translate('HEADER_LABEL_SYNC_KEY')}
      </SyncButton>
    </>
  )
  return (
    <Card className="synchronisation" title={translate('SYNCHRONISATION_KEY')} actions={actions}>
      {clockFault && (
        <Notice kind="bad" role="alert">
          {translate(clockFault.key, clockFault.values)}
        </Notice>
      )}
      <Status controller={controller} />
      <p className="soft">
        {translate('Last Successful Sync Time :')} <span className="num">{lastSyncTime}</span>
      </p>
    </Card>
  )
})
