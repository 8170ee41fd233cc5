/** Whether an address leads to a page of this app: whoever sends a person to the login must not choose another place. */
export function isOwnPage(address: string, here: string): boolean {
  try {
    return new URL(address, here).href.startsWith(new URL('../', here).href)
  } catch {
    return false
  }
}
