import { observer } from 'mobx-react-lite'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Outcome } from '../../common/ui/Outcome'
import type { SetupServices } from '../setupServices'
import { hasServerAnswered } from './errorController'

type Services = Pick<SetupServices, 'constants' | 'messagingService' | 'storage'>

/** Ends a setup that did not succeed. It covers the page's messages, so it repeats them. */
export const SetupFailure = observer(({ onOk }: { onOk: () => unknown }) => {
  const { constants, messagingService, storage } = useServices<Services>()
  const translate = useTranslate()
  const ok = (
    <Button kind="main" onClick={onOk}>
      OK
    </Button>
  )
  return (
    <Outcome kind="bad" text={translate('Initial sync failed. Please contact system administrator.')} action={ok}>
      {messagingService.messages.error.map(({ value }) => (
        <p key={value} className="soft">
          {translate(value)}
        </p>
      ))}
      {/* A mistyped host shows here for the first time. */}
      {constants.hostURL && (
        <p className="soft small">{translate('SETUP_SERVER_KEY', { address: constants.hostURL })}</p>
      )}
      {/* Later the device may hold records that nobody else has. */}
      {constants.hostURL && !hasServerAnswered(storage) && <p>{translate('SETUP_WRONG_SERVER_KEY')}</p>}
      <p>{translate('SETUP_TRY_AGAIN_KEY')}</p>
    </Outcome>
  )
})
