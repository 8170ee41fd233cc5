/*
 * Draws the launcher: a bar with the update button, the choice of location and the user menu,
 * above the tiles of links and the synchronisation card. `screen` gets the controller class, and
 * the controller reaches the parts as a prop, so they share its state and keep none here. Those
 * defined here are observers of their own, so new `locations` redraw the switch without redrawing
 * the tiles.
 */
import { observer } from 'mobx-react-lite'
import type { Extension } from '../../common/appFramework/extension'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Select } from '../../common/ui/inputs'
import { Tile, Tiles } from '../../common/ui/lists'
import { Bar } from '../../common/ui/page'
import { AppUpdateButton } from '../../common/uiHelper/appUpdate'
import './dashboard.css'
import { DashboardController } from './dashboardController'
import { Synchronisation } from './Synchronisation'
import { UserMenu } from './UserMenu'

interface Parts {
  controller: DashboardController
}

/**
 * The shown value comes from the location cookie, not from state held here. A choice takes effect
 * through the page reload in `onLocationChange`.
 */
const LocationSwitch = observer(({ controller }: Parts) => (
  <Select
    aria-label={useTranslate()('LOGIN_LABEL_LOCATION_KEY')}
    className="narrow"
    options={controller.locations.map(({ uuid, display = '' }) => ({ value: uuid, label: display }))}
    value={controller.selectedLocationUuid}
    onChange={uuid => controller.onLocationChange(uuid)}
  />
))

const Applications = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  // An extension without an `id` is keyed by its address. One without a `target` opens in the same
  // tab.
  const tile = (extension: Extension) => (
    <Tile
      key={extension.id ?? extension.url}
      id={extension.id}
      href={extension.url}
      target={extension.target ?? '_self'}
      rel="noopener"
      icon={extension.icon}
      label={titleTranslate(translate, extension)}
    />
  )
  return (
    <Tiles>{controller.appExtensions.filter(extension => controller.isVisibleExtension(extension)).map(tile)}</Tiles>
  )
})

export const Dashboard = screen(
  DashboardController,
  observer(({ controller }: Parts) => (
    <>
      <Bar title={useTranslate()('HOME_KEY')} subtitle={controller.personName}>
        <AppUpdateButton />
        <LocationSwitch controller={controller} />
        <UserMenu controller={controller} />
      </Bar>
      <main>
        <Applications controller={controller} />
        <Synchronisation controller={controller} />
      </main>
    </>
  )),
)
