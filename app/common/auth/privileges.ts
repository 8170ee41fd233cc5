import type { Privilege } from '../records/user'

/** Whether a user has a privilege that is still in use. */
export const holdsPrivilege = (privileges: readonly Privilege[], name: string): boolean =>
  privileges.some(privilege => privilege.name === name && !privilege.retired)
