import type { Navigation } from '../../page/routing/navigation'

/**
 * A browser may keep a page that was left alive for its Back button, with the user who was logged in then and the
 * patient they saw.
 */
export function loadAfreshOnReturn({ navigation }: { readonly navigation: Pick<Navigation, 'reloadPage'> }): void {
  window.addEventListener('pageshow', ({ persisted }) => {
    if (!persisted) return
    document.body.hidden = true
    navigation.reloadPage()
  })
}
