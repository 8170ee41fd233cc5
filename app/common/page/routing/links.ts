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

/** The new window gets no hold on this page. Answers false for an address that may not be opened. */
export function openInNewWindow(address: string): boolean {
  const isAllowed = hasAllowedScheme(address)
  if (isAllowed) window.open(address, '_blank', 'noopener')
  return isAllowed
}

/** Makes every link of the page inert whose address may not be opened. */
export function guardLinks(page: Document = document): () => void {
  const guard = (event: Event) => {
    const address = (event.target as Element).closest?.('a[href], area[href]')?.getAttribute('href')
    if (address && !hasAllowedScheme(address)) event.preventDefault()
  }
  for (const kind of ['click', 'auxclick']) page.addEventListener(kind, guard, true)
  return () => {
    for (const kind of ['click', 'auxclick']) page.removeEventListener(kind, guard, true)
  }
}
