import { observer } from 'mobx-react-lite'
import type { ComponentProps } from 'react'
import { useTranslate } from '../../common/page/translation'
import { Icon } from '../../common/ui/Icon'
import { Menu } from '../../common/ui/Menu'
import type { DashboardController } from './dashboardController'

const Fact = ({ icon, text }: { icon: string; text: string | undefined }) =>
  text && (
    <li>
      <span>
        <Icon name={icon} className="fa-fw" />
        {text}
      </span>
    </li>
  )

const Action = ({ icon, children, ...attributes }: { icon: string } & ComponentProps<'button'>) => (
  <li>
    <button type="button" {...attributes}>
      <Icon name={icon} className="fa-fw" />
      {children}
    </button>
  </li>
)

export const UserMenu = observer(({ controller }: { controller: DashboardController }) => {
  const translate = useTranslate()
  const { currentUser, isPWAapp } = controller
  return (
    <Menu label={translate('USER_MENU_KEY')} icon="fa-user-circle">
      <Fact icon="fa-user" text={currentUser?.username} />
      <Action icon="fa-key" onClick={() => controller.changePassword()}>
        {translate('CHANGE_PASSWORD')}
      </Action>
      <Fact icon="fa-map-marker" text={currentUser?.currentLocation} />
      {isPWAapp && (
        <Action icon="fa-trash" className="danger" onClick={() => controller.clearStorage()}>
          {translate('DELETE_APP')}
        </Action>
      )}
      <Action icon="fa-sign-out" onClick={() => controller.logOut()}>
        {translate('HEADER_LABEL_LOGOUT_KEY')}
      </Action>
    </Menu>
  )
})
