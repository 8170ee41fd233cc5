const SCHEMES = ['http:', 'https:', 'ftp:', 'mailto:', 'chrome-extension:', 'file:']

/**
 * Addresses come from configuration and records too: a link with any other scheme, such as "javascript:", does nothing.
 */
export function guardLinks(page: Document = document): () => void {
  const guard = (event: Event) => {
    const address = (event.target as Element).closest?.('a[href], area[href]')?.getAttribute('href')
    if (address && !SCHEMES.includes(new URL(address, page.baseURI).protocol)) event.preventDefault()
  }
  for (const kind of ['click', 'auxclick']) page.addEventListener(kind, guard, true)
  return () => {
    for (const kind of ['click', 'auxclick']) page.removeEventListener(kind, guard, true)
  }
}
