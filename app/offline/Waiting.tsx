import { BusyPage } from '../common/ui/Icon'

/** All that the page shows while its steps run. */
export const Waiting = () => <BusyPage>Offline content is being synced</BusyPage>
