import { type ReactNode, useState } from 'react'
import { holdsPrivilege } from '../../auth/privileges'
import type { User } from '../../auth/user'
import { useServices } from '../../page/screen'
import type { PageSession } from '../../page/session'

interface Properties {
  /** Names with nothing but a comma between them; one of them is enough. */
  readonly privileges: string
  readonly children: ReactNode
}

/** Shows its content only to users with one of the privileges. Decided once, when it first stands on the screen. */
export function ShowIfPrivilege({ privileges, children }: Properties) {
  const held = useServices<{ session: PageSession<User> }>().session.currentUser?.privileges ?? []
  const [isShown] = useState(() => privileges.split(',').some(name => holdsPrivilege(held, name)))
  return isShown ? children : null
}
