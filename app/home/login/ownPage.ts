/**
 * The first page, or that of a module. Other things may lie beside them on the same server, such as uploaded documents.
 */
const PAGES = /^((offline|home|clinical|registration)\/)?(index\.html)?$/

/**
 * Whether an address leads to a page of this app: whoever sends a person to the login must not choose another place.
 */
export function isOwnPage(address: string, here: string): boolean {
  const root = new URL('../', here).href
  try {
    const [page = ''] = new URL(address, here).href.split(/[?#]/)
    return address !== '' && page.startsWith(root) && PAGES.test(page.slice(root.length))
  } catch {
    return false
  }
}
