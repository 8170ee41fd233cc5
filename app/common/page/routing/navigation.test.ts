/*
 * Drives one `RouterNavigation` over a real router and the window's own address and history. The
 * cases share that router, its registered states and the history, so those that test Back first
 * open the states it should pass through. `goBackTo` shows which entries exist, since it succeeds
 * only when router and address both arrive at the expected state. Hooks that refuse moves are
 * removed before the way back is tried, or they would refuse that too.
 */
import { RejectType } from '@uirouter/core'
import { expect, it, vi } from 'vitest'
import { pause } from '../../util/calls/pause'
import { CookieStore } from '../browser/cookies'
import { openInNewWindow } from './links'
import { RouterNavigation } from './navigation'
import { createRouter } from './startPage'
import { stayUntilSaved } from './stayUntilSaved'

const router = createRouter()
// Name and path must be equal, because `goBackTo` derives the expected address from the state's
// name.
for (const name of ['search', 'login', 'patient']) router.stateRegistry.register({ name, url: `/${name}` })
router.stateService.defaultErrorHandler(() => {})
router.urlService.listen()
const navigation = new RouterNavigation({ router, $zanvikCookieStore: new CookieStore() })

async function goBackTo(state: string) {
  history.back()
  // Back takes effect later, and the address changes before the router has finished its move, so
  // both are polled together.
  await vi.waitFor(() => expect([navigation.current, location.hash]).toEqual([state, `#/${state}`]))
}

it('leaves no entry in the history for a state that is replaced', async () => {
  await navigation.go('search')
  await navigation.go('login')
  // The entries are now search and patient, with patient in the place of login, so one Back leads
  // to search.
  await navigation.go('patient', {}, { replace: true })
  expect(location.hash).toBe('#/patient')
  await goBackTo('search')
})

it('keeps the earlier screen in the history when going back to it is refused', async () => {
  await navigation.go('search')
  await navigation.go('patient')
  const refuse = vi.fn(() => false)
  const allow = router.transitionService.onBefore({ to: 'search' }, refuse)
  history.back()
  // The browser has already moved to the search entry when the hook refuses. Writing '#/patient'
  // over that entry would also satisfy this line; only the second Back shows that search is still
  // there.
  await vi.waitFor(() => expect([refuse.mock.calls.length, location.hash]).toEqual([1, '#/patient']))
  allow()
  await goBackTo('search')
})

it('leads back as before when Back was pressed during a save', async () => {
  for (const state of ['search', 'login']) await navigation.go(state)
  // The router itself would write this address otherwise.
  const link = '#/patient?from=panel'
  location.hash = link
  await vi.waitFor(() => expect(navigation.current).toBe('patient'))
  const refused = vi.fn()
  const stopHearing = router.transitionService.onError({}, refused)
  // The hook set here answers `move.dynamic()`, which is false for a move to another state, so
  // Back is refused once and the address must return with its query intact.
  await stayUntilSaved(router, async () => {
    history.back()
    await vi.waitFor(() => expect([refused.mock.calls.length, location.hash]).toEqual([1, link]))
    await pause()
  })
  stopHearing()
  await goBackTo('login')
  await goBackTo('search')
})

it('leaves no entry in the history for a link that is refused', async () => {
  await navigation.go('search')
  await navigation.go('login')
  await navigation.go('patient')
  const refuse = vi.fn(() => false)
  const allow = router.transitionService.onBefore({ to: 'search' }, refuse)
  // Counts of exactly 1 and then 2 show that putting the address back does not itself start
  // another move to search.
  for (const times of [1, 2]) {
    location.hash = '#/search'
    await vi.waitFor(() => expect([refuse.mock.calls.length, location.hash]).toEqual([times, '#/patient']))
    await pause()
  }
  allow()
  await goBackTo('login')
  await goBackTo('search')
})

it('ends a move that is overtaken at once, though what it has asked for is still on its way', async () => {
  router.stateRegistry.register({ name: 'slow', url: '/slow', resolve: { record: () => new Promise(() => {}) } })
  await navigation.go('search')
  // The expectation is attached before the second move starts, so the rejection has a handler when
  // it comes. The state's data never arrives, so `go` can't wait for it to settle.
  const overtaken = expect(navigation.go('slow')).rejects.toMatchObject({ type: RejectType.SUPERSEDED })
  await navigation.go('patient')
  await overtaken
  expect(navigation.current).toBe('patient')
})

it('stays on the screen to which a quick Forward returns, as often as the person goes back and forth', async () => {
  const { globals } = router
  let load = () => Promise.resolve()
  router.stateRegistry.register({ name: 'board', url: '/board', resolve: { record: () => load() } })
  await navigation.go('board')
  await navigation.go('login')
  let answer = () => {}
  const loading = new Promise<void>(resolve => {
    answer = resolve
  })
  // `load` is read at each opening: the first visit to board got its data at once, while later
  // ones wait for `answer`.
  load = () => loading
  const moves: Promise<unknown>[] = []
  for (const times of [1, 2]) {
    history.back()
    await vi.waitFor(() => expect(globals.transition?.to().name).toBe('board'))
    moves.push(globals.transition.promise)
    history.forward()
    // No transition may be left although the data is still awaited: returning to login has to end
    // the move to board.
    await vi.waitFor(() => expect([globals.transition, moves.length]).toEqual([null, times]))
  }
  // The data arrives only after both moves were given up, and must not open board any more.
  answer()
  for (const move of moves) await expect(move).rejects.toMatchObject({ type: RejectType.SUPERSEDED })
  expect([navigation.current, location.hash]).toEqual(['login', '#/login'])
  await goBackTo('board')
})

it('follows an address that changes again before the browser has told of the last change', async () => {
  router.stateRegistry.register({ name: 'form', url: '/form', resolve: { record: () => pause() } })
  await navigation.go('form')
  await pause()
  // Nothing is awaited between the end of this move and the next change of address, so the
  // browser's notice of the first can arrive when the address is already '#/form'.
  await navigation.go('login')
  // Where Back leads while the page is busy drawing.
  location.hash = '#/form'
  await vi.waitFor(() => expect([navigation.current, location.hash]).toEqual(['form', '#/form']))
})

it('follows a link that is pressed just as the screen before it opens', async () => {
  let answer = () => {}
  const loading = new Promise<void>(resolve => {
    answer = resolve
  })
  router.stateRegistry.register({ name: 'file', url: '/file', resolve: { record: () => loading } })
  await navigation.go('login')
  const opening = navigation.go('file')
  await pause()
  // Resolving only queues what follows, so the address changes before file has opened. `opening`
  // must still succeed, and the entries must end up as login, file, search.
  answer()
  location.hash = '#/search'
  await opening
  await vi.waitFor(() => expect([navigation.current, location.hash]).toEqual(['search', '#/search']))
  await goBackTo('file')
  await goBackTo('login')
})

// URL parsing drops leading spaces and line breaks and ignores case, so the second address also
// has the scheme "javascript:". The last one can't be parsed at all.
it.each(['javascript:alert(1)', ' JAVA\nSCRIPT:alert(1)', 'data:text/html,x', 'http://['])(
  'does not open %s',
  address => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const assign = vi.fn()
    const open = vi.fn()
    // The stubbed path differs from that of '../clinical/index.html', so `openPage` takes its
    // `assign` branch instead of pushing an entry and reloading.
    vi.stubGlobal('location', { href: location.href, pathname: '/home/index.html', assign })
    vi.stubGlobal('open', open)
    navigation.openPage(address)
    expect(openInNewWindow(address)).toBe(false)
    navigation.openPage('../clinical/index.html')
    expect(openInNewWindow('https://example.org/')).toBe(true)
    expect(assign.mock.calls).toEqual([['../clinical/index.html']])
    expect(open.mock.calls).toEqual([['https://example.org/', '_blank', 'noopener']])
  },
)
