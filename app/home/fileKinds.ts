import { extensionFile } from '../common/appFramework/settings/extensionKinds'
import { anything, byName } from '../common/appFramework/settings/kinds'
import type { FileKinds } from '../common/appFramework/settings/usable'

/** What the launcher's configuration files may hold. */
export const homeFileKinds: FileKinds = {
  'extension.json': extensionFile({ 'org.zanvik.home.dashboard': byName(anything) }),
}
