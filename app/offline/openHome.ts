import type { Navigation } from '../common/page/routing/navigation'

/** Hands over to the home page. The setup page leaves nothing in the history: the back key would only run it again. */
export const openHome = (navigation: Navigation, state: 'login' | 'dashboard') =>
  navigation.openPage(`../home/index.html#/${state}`, { replace: true })
