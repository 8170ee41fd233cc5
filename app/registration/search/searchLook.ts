import type { Extension } from '../../common/appFramework/extension'
import type { Settings } from '../start/settings'
import { type SearchConfig, searchConfigOf } from './searchConfig'

const NAVIGATION = 'org.zanvik.registration.navigation'

/** What the search and the header above it show of the hospital's configuration, as plain data. */
export interface SearchLook {
  readonly config: SearchConfig
  readonly links: readonly Extension[]
}

export const searchLookOf = (settings: Settings): SearchLook => ({
  config: searchConfigOf(settings),
  links: settings.descriptor.getExtensions(NAVIGATION, 'link'),
})
