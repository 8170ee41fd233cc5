import { observable } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PageEvents } from '../../page/pageEvents'
import { PageSession } from '../../page/session'
import { answerLoginRequests } from './loginRequests'

function page(address = '#/consultation', isDevice = true, savesAtServer = false) {
  window.history.replaceState(null, '', address)
  const pageEvents = new PageEvents()
  const session = new PageSession()
  const form = observable({ hasEntries: false })
  session.watchForm(() => form.hasEntries, savesAtServer)
  const navigation = { openPage: vi.fn() }
  const messagingService = { showMessage: vi.fn(), withdraw: vi.fn() }
  const offlineService = { isOfflineApp: () => isDevice }
  const sessionService = { isLoginOver: false, isLoginUnheard: false, hasLogin: false, endLogin: () => true }
  answerLoginRequests({
    messagingService,
    navigation,
    offlineService,
    pageEvents,
    pageStorage: sessionStorage,
    session,
    sessionService,
  })
  return {
    form,
    session,
    sessionService,
    ...navigation,
    ...messagingService,
    ask: () => pageEvents.emit('event:auth-loginRequired'),
  }
}
const settled = () => vi.runAllTimersAsync()
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('opens the login once the work at hand has ended', async () => {
  const { ask, openPage } = page()
  ask()
  ask()
  expect(openPage).not.toHaveBeenCalled()
  await settled()
  expect(openPage).toHaveBeenCalledExactlyOnceWith('../home/index.html#/login')
})

it('leaves unsaved work alone, says so once, and opens the login after the save', async () => {
  const { ask, form, openPage, showMessage } = page()
  ask()
  form.hasEntries = true // The caller whose save has just failed.
  await settled()
  ask()
  expect(openPage).not.toHaveBeenCalled()
  expect(showMessage).toHaveBeenCalledExactlyOnceWith('error', 'LOGIN_NEEDED_AFTER_SAVE_KEY')

  form.hasEntries = false
  form.hasEntries = true // The next edit began at once.
  await settled()
  expect(openPage).not.toHaveBeenCalled()
  form.hasEntries = false
  await settled()
  expect(openPage).toHaveBeenCalledOnce()
})

it.each([
  ['in the online client', false, false, 'LOGIN_NEEDED_FOR_SAVE_KEY'],
  ['on a device for what it saves at the server', true, true, 'LOGIN_NEEDED_TO_SAVE_AT_SERVER_KEY'],
])(
  '%s, lets work go on after a save, which needed a new login, and opens the login when one is missing',
  async (_, isDevice, savesAtServer, advice) => {
    const { ask, form, openPage, sessionService, showMessage, withdraw } = page(undefined, isDevice, savesAtServer)
    form.hasEntries = true
    ask()
    await settled()
    expect(showMessage).toHaveBeenLastCalledWith('error', advice)
    expect(withdraw).not.toHaveBeenCalled()
    sessionService.hasLogin = true
    form.hasEntries = false
    await settled()
    expect(withdraw).toHaveBeenCalledWith('error', advice)
    expect(openPage).not.toHaveBeenCalled()
    sessionService.hasLogin = false
    ask()
    await settled()
    expect(openPage).toHaveBeenCalledOnce()
  },
)

it.each(['#/login', '#/login?from=x'])('stays at %s, whether that screen is open or still opening', async address => {
  const { ask, openPage } = page(address)
  ask()
  await settled()
  expect(openPage).not.toHaveBeenCalled()
})

it('leaves alone whoever has logged in without the server, until the login itself has ended', async () => {
  const { ask, openPage, session, sessionService, showMessage } = page()
  session.currentUser = {}
  sessionService.isLoginUnheard = true
  ask()
  await settled()
  expect([openPage.mock.calls, showMessage.mock.calls]).toEqual([[], [['caution', 'LOGIN_NEEDED_AT_SERVER_KEY']]])
  sessionService.isLoginOver = true
  ask()
  await settled()
  expect(openPage).toHaveBeenCalledOnce()
})
