import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Dialog } from '../../common/ui/Dialog'
import { BusyPage } from '../../common/ui/Icon'
import { UninstalledController } from './uninstalledController'

const KEYS = { removing: 'REMOVING_APP', failed: 'REMOVING_APP_FAILED', removed: 'CLOSE_TAB' } as const

export const Uninstalled = screen(
  UninstalledController,
  observer(({ controller }: { controller: UninstalledController }) => {
    const translate = useTranslate()
    const { step } = controller
    if (step === 'removing') return <BusyPage>{translate(KEYS[step])}</BusyPage>
    const retry = step === 'failed' && (
      <Button kind="main" onClick={() => controller.remove()}>
        {translate('TRY_AGAIN_KEY')}
      </Button>
    )
    return (
      <Dialog actions={retry}>
        <p>{translate(KEYS[step])}</p>
      </Dialog>
    )
  }),
)
