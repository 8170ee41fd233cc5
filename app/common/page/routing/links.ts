const SCHEMES = ['http:', 'https:', 'ftp:', 'mailto:', 'chrome-extension:', 'file:']

/**
 * Addresses come from configuration and records too: one with any other scheme, such as "javascript:", is not opened.
 */
export function hasAllowedScheme(address: string): boolean {
  try {
    return SCHEMES.includes(new URL(address, document.baseURI).protocol)
  } catch {
    return false
  }
}

const CONFIGURATION = /\/(zanvik|implementation)_config\//i
/** In these a browser runs no scripts. */
const INERT = /\.(pdf|png|jpe?g|gif|webp|bmp|mp[34]|webm|txt|csv|docx?|xlsx?|pptx?|od[tsp])$/i

/**
 * Whether a link may lead there. Any other file of the configuration, such as a print layout, would run as a page of the
 * app, with its session and all that it stores.
 */
export function mayOpen(address: string): boolean {
  if (!hasAllowedScheme(address)) return false
  const { pathname } = new URL(address, document.baseURI)
  const path = pathname.replace(/%[2-7][\da-f]/gi, decodeURIComponent)
  return !CONFIGURATION.test(path) || INERT.test(path)
}

/** The new window gets no hold on this page. Answers false for an address that may not be opened. */
export function openInNewWindow(address: string): boolean {
  const isAllowed = mayOpen(address)
  if (isAllowed) window.open(address, '_blank', 'noopener')
  return isAllowed
}

/** Makes every link of the page inert whose address may not be opened. */
export function guardLinks(page: Document = document): () => void {
  const guard = (event: Event) => {
    const address = (event.target as Element).closest?.('a[href], area[href]')?.getAttribute('href')
    if (address && !mayOpen(address)) event.preventDefault()
  }
  for (const kind of ['click', 'auxclick']) page.addEventListener(kind, guard, true)
  return () => {
    for (const kind of ['click', 'auxclick']) page.removeEventListener(kind, guard, true)
  }
}
