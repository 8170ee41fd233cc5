import type { RegistrationServices } from './registrationServices'

/** Has a scheme, a host, a file or a state of its own, or begins with a folder above. */
const OTHER_PAGE = /^(\w+:|\/\/|\.)|\.html|.#/

/**
 * The address inside this page that a configured one means: "/search", "#/search" and "search" are the same. Nothing
 * for one that leads to another page.
 */
export function ownPath(address: string): string | undefined {
  const [path = ''] = address.split('?')
  return OTHER_PAGE.test(path) ? undefined : address.replace(/^#?\/?/, '/')
}

export function hrefOf(address: string): string {
  const path = ownPath(address)
  return path ? `#${path}` : address
}

export function openAddress(
  { navigation, router }: Pick<RegistrationServices, 'navigation' | 'router'>,
  address: string,
): void {
  const path = ownPath(address)
  if (path) router.urlService.url(path)
  else navigation.openPage(address)
}
