import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { BusyPage } from '../../common/ui/Icon'
import { Outcome } from '../../common/ui/Outcome'
import { UninstalledController } from './uninstalledController'

export const Uninstalled = screen(
  UninstalledController,
  observer(({ controller }: { controller: UninstalledController }) => {
    const translate = useTranslate()
    if (controller.step === 'removing') return <BusyPage>{translate('REMOVING_APP')}</BusyPage>
    if (controller.step === 'removed') return <Outcome kind="good" text={translate('CLOSE_TAB')} />
    const isRefused = controller.step === 'refused'
    const actions = (
      <>
        {isRefused && <Button onClick={() => controller.cancel()}>{translate('CANCEL')}</Button>}
        <Button kind="main" onClick={() => controller.tryAgain()}>
          {translate('TRY_AGAIN_KEY')}
        </Button>
      </>
    )
    return (
      <Outcome
        kind="bad"
        text={translate(isRefused ? 'REMOVING_APP_REFUSED' : 'REMOVING_APP_FAILED')}
        action={actions}
      />
    )
  }),
)
