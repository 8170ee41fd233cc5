import { extensionFile } from '../common/appFramework/settings/extensionKinds'
import { nameOf, record, wholeNumber } from '../common/appFramework/settings/kinds'
import type { FileKinds } from '../common/appFramework/settings/usable'
import { LONGEST_INTERVAL, SHORTEST_INTERVAL } from '../common/offline/sync/intervals'

/** What the launcher's configuration files may hold. */
export const homeFileKinds: FileKinds = {
  'offline-config.json': record({ schedulerInterval: wholeNumber(SHORTEST_INTERVAL, LONGEST_INTERVAL) }),
  'extension.json': extensionFile({ 'org.zanvik.home.dashboard': { link: record({ icon: nameOf('icon') }) } }),
}
