import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { PageEvents } from '../page/pageEvents'
import { ServicesContext } from '../page/screen'
import type { AppUpdateInfo } from '../records/appUpdate'
import { AppUpdateButton, AppUpdatePopup } from './appUpdate'

afterEach(cleanup)

function aPage(isAndroid: boolean, stored: AppUpdateInfo) {
  const updateApp = vi.fn()
  const showMessage = vi.fn()
  const services = {
    $zanvikTranslate: { translate: (key: string) => key },
    AppUpdateService: { updateApp },
    appUpdateService: { stored, isUpdateAvailable: () => true },
    messagingService: { showMessage },
    offlineService: { isAndroidApp: () => isAndroid },
    pageEvents: new PageEvents(),
  }
  render(
    <ServicesContext value={services}>
      <AppUpdateButton />
      <AppUpdatePopup />
    </ServicesContext>,
  )
  return { updateApp, showMessage, pageEvents: services.pageEvents }
}

it('offers a link in the browser, in one dialog, and follows only addresses of the web', async () => {
  const { pageEvents } = aPage(false, { latestChromeAppUrl: 'https://clinic.test/' })
  await userEvent.click(screen.getByText('Update'))
  await userEvent.click(screen.getByText('Update'))
  const link = screen.getByRole('link', { name: 'link' })
  expect([link.getAttribute('href'), link.getAttribute('rel')]).toEqual(['https://clinic.test/', 'noopener'])
  pageEvents.emit('updateOffered', { latestChromeAppUrl: 'javascript:alert(1)' })
  expect(await screen.findByText('APP_UPDATE_ADDRESS_KEY')).toBeTruthy()
  expect([screen.queryByRole('link'), screen.getAllByText('App requires an update').length]).toEqual([null, 1])
})

it.each([
  ['https://clinic.test/app.apk', 1],
  ['http://clinic.test/app.apk', 0],
  ['/app.apk', 0],
  ['https:///app.apk', 0],
  [undefined, 0],
])('lets the tablet install from %s: %i time(s)', async (latestAndroidAppUrl, times) => {
  const { updateApp, showMessage } = aPage(true, { latestAndroidAppUrl })
  await userEvent.click(screen.getByText('Update'))
  expect([updateApp.mock.calls.length, showMessage.mock.calls.length]).toEqual([times, 1 - times])
})
