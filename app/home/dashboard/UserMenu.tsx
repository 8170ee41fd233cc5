/*
 * Draws the user menu of the launcher's bar: facts about the logged-in user between the actions,
 * which go straight to the controller. Deleting the app is offered only where `isPWAapp` holds,
 * and `clearStorage` itself asks for confirmation, so no question is put here.
 */
import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../common/page/translation'
import { Menu, MenuAction, MenuFact } from '../../common/ui/Menu'
import type { DashboardController } from './dashboardController'

export const UserMenu = observer(({ controller }: { controller: DashboardController }) => {
  const translate = useTranslate()
  // `currentUser` may be undefined, hence the optional access in both facts.
  const { currentUser, isPWAapp } = controller
  return (
    <Menu label={translate('USER_MENU_KEY')} icon="fa-user-circle">
      <MenuFact icon="fa-user" text={currentUser?.username} />
      <MenuAction icon="fa-key" onClick={() => controller.changePassword()}>
        {translate('CHANGE_PASSWORD')}
      </MenuAction>
      <MenuFact icon="fa-map-marker" text={currentUser?.currentLocation} />
      {isPWAapp && (
        <MenuAction icon="fa-trash" className="danger" onClick={() => controller.clearStorage()}>
          {translate('DELETE_APP')}
        </MenuAction>
      )}
      <MenuAction icon="fa-sign-out" onClick={() => controller.logOut()}>
        {translate('HEADER_LABEL_LOGOUT_KEY')}
      </MenuAction>
    </Menu>
  )
})
