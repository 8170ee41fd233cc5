import { observer } from 'mobx-react-lite'
import { useTranslate } from '../common/page/translation'
import { BusyPage } from '../common/ui/Icon'

/** All that the page shows while its steps run. */
export const Waiting = observer(() => <BusyPage>{useTranslate()('Offline content is being synced')}</BusyPage>)
