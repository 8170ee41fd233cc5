import { observer } from 'mobx-react-lite'
import type { Extension } from '../../common/appFramework/extension'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { screen, useServices } from '../../common/page/screen'
import type { PageSession } from '../../common/page/session'
import { useTranslate } from '../../common/page/translation'
import { Button, LinkButton } from '../../common/ui/Button'
import { Busy } from '../../common/ui/Icon'
import { Select } from '../../common/ui/inputs'
import { Tile, Tiles } from '../../common/ui/lists'
import { Menu } from '../../common/ui/Menu'
import { Notice } from '../../common/ui/Notice'
import { Bar, Card } from '../../common/ui/page'
import { AppUpdateButton } from '../../common/uiHelper/appUpdate'
import { DashboardController } from './dashboardController'

interface Parts {
  controller: DashboardController
}

const LocationSwitch = observer(({ controller }: Parts) => {
  const label = useTranslate()('LOGIN_LABEL_LOCATION_KEY')
  const { locations, selectedLocationUuid } = controller
  return (
    <Select
      aria-label={label}
      className="narrow"
      options={locations.map(({ uuid, display = '' }) => ({ value: uuid, label: display }))}
      value={selectedLocationUuid}
      onChange={uuid => controller.onLocationChange(uuid)}
    />
  )
})

const UserMenu = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { session } = useServices<{ session: PageSession<{ username: string; currentLocation?: string }> }>()
  const { username, currentLocation } = session.currentUser ?? {}
  return (
    <Menu label={translate('USER_MENU_KEY')} icon="fa-user">
      {username && (
        <li>
          <span>{username}</span>
        </li>
      )}
      <li>
        <button type="button" onClick={() => controller.changePassword()}>
          {translate('CHANGE_PASSWORD')}
        </button>
      </li>
      {currentLocation && (
        <li>
          <span>{currentLocation}</span>
        </li>
      )}
      {controller.isPWAapp && (
        <li>
          <button type="button" className="danger" onClick={() => controller.clearStorage(translate('DELETE_CONFIRMATION'))}>
            {translate('DELETE_APP')}
          </button>
        </li>
      )}
      <li>
        <button type="button" onClick={() => controller.logOut()}>
          {translate('HEADER_LABEL_LOGOUT_KEY')}
        </button>
      </li>
    </Menu>
  )
})

const Applications = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const tile = (extension: Extension) => (
    <Tile
      key={extension.id}
      id={extension.id}
      href={extension.url}
      target={extension.target ?? '_self'}
      icon={extension.icon}
      label={titleTranslate(translate, extension)}
    />
  )
  return <Tiles>{controller.appExtensions.filter(extension => controller.isVisibleExtension(extension)).map(tile)}</Tiles>
})

const KINDS = { success: 'good', pending: 'wait', fail: 'bad', inProgress: undefined } as const

const Synchronisation = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { errorsInSync, isBusy, lastSyncTime, statusStyleCode, syncStatusMessage } = controller
  const actions = (
    <>
      {errorsInSync && (
        <LinkButton kind="quiet" danger icon="fa-warning" href="#/errorLog">
          Error logs
        </LinkButton>
      )}
      <Button kind="main" icon={isBusy ? undefined : 'fa-refresh'} disabled={isBusy} onClick={() => controller.sync()}>
        {isBusy && <Busy />}
        {translate('HEADER_LABEL_SYNC_KEY')}
      </Button>
    </>
  )
  return (
    <Card title={translate('SYNCHRONISATION_KEY')} actions={actions}>
      <Notice kind={statusStyleCode && KINDS[statusStyleCode]} role="status">
        {syncStatusMessage}
      </Notice>
      <p className="soft">
        {'Last Successful Sync Time : '}
        <span className="num">{lastSyncTime}</span>
      </p>
    </Card>
  )
})

export const Dashboard = screen(
  DashboardController,
  observer(({ controller }: Parts) => {
    const translate = useTranslate()
    return (
      <>
        <Bar title={translate('HOME_KEY')}>
          <AppUpdateButton />
          <LocationSwitch controller={controller} />
          <UserMenu controller={controller} />
        </Bar>
        <main>
          <Applications controller={controller} />
          <Synchronisation controller={controller} />
        </main>
      </>
    )
  }),
)
