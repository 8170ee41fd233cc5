import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { holdsPrivilege } from '../auth/privileges'
import type { User } from '../auth/user'
import { useServices } from '../page/screen'
import type { PageSession } from '../page/session'

interface Properties {
  /** Names with nothing but a comma between them; one of them is enough. */
  readonly privileges: string
  readonly children: ReactNode
}

/** Shows its content only to users with one of the privileges. */
export const ShowIfPrivilege = observer(({ privileges, children }: Properties) => {
  const held = useServices<{ session: PageSession<User> }>().session.currentUser?.privileges ?? []
  return privileges.split(',').some(name => holdsPrivilege(held, name)) ? children : null
})
