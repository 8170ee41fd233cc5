import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createPage, type Page } from '../../page/createPage'
import { ServicesContext } from '../../page/screen'
import { type PageServices, pageServices } from '../../page/services'
import { useFocusOnInputErrors } from '../forms/focus'
import { SingleAction } from '../forms/singleAction'
import { type UiHelperServices, uiHelperServices } from '../uiHelperServices'
import { ZkBackLinks } from './BackLinks'
import { useConfirmOnExit } from './confirmations'
import { ConfirmBoxes } from './confirmBox'

function Editor() {
  useConfirmOnExit()
  return <ZkBackLinks />
}

function Form() {
  useFocusOnInputErrors()
  return (
    <>
      <input aria-label="first" />
      <div className="illegalValue">
        <button type="button">Yes</button>
        <button type="button">No</button>
      </div>
      <input aria-label="last" className="illegalValue" />
    </>
  )
}

let page: Page<PageServices & UiHelperServices>
beforeEach(() => {
  page = createPage(pageServices, uiHelperServices, {
    $zanvikTranslate: class {
      translate = (key: string) => (key === 'cancel' ? 'Annuler' : key)
    },
  })
  const links = (icon: string) => ({ backLinks: [{ url: '../home/index.html', icon, title: icon }] })
  const { stateRegistry } = page.services.router
  stateRegistry.register({ name: 'search', url: '/search', data: links('fa-home') })
  stateRegistry.register({ name: 'search.list', url: '/list' })
  stateRegistry.register({ name: 'patient', url: '/patient', data: links('fa-users') })
  stateRegistry.register({ name: 'plain', url: '/plain' })
  stateRegistry.register({
    name: 'broken',
    url: '/broken',
    resolve: { data: () => Promise.reject(new Error('no data')) },
    resolvePolicy: { when: 'EAGER' },
  })
  page.services.router.stateService.defaultErrorHandler(() => undefined)
})
afterEach(() => {
  cleanup()
  return page.container.dispose()
})

const show = (content: React.ReactNode) => render(<ServicesContext value={page.services}>{content}</ServicesContext>)
const go = (state: string) => act(() => page.services.router.stateService.go(state).catch(() => undefined))

describe('contextChangeHandler', () => {
  it('asks every editor, refuses for one, and takes the first message given', () => {
    const { contextChangeHandler } = page.services
    expect(contextChangeHandler.execute()).toEqual({ allow: true })
    const last = vi.fn(() => ({ allow: true, errorMessage: 'B' }))
    contextChangeHandler.add(() => ({ allow: false, errorMessage: '' }))
    contextChangeHandler.add(() => ({ allow: true, errorMessage: 'A' }))
    contextChangeHandler.add(last)
    expect(contextChangeHandler.execute()).toEqual({ allow: false, errorMessage: 'A' })
    expect(last).toHaveBeenCalledTimes(1)
  })

  it('forgets the editors of a screen that is left, before those of the next one register', async () => {
    const { contextChangeHandler, router } = page.services
    contextChangeHandler.add(() => ({ allow: false }))
    router.transitionService.onSuccess({}, () =>
      contextChangeHandler.add(() => ({ allow: true, errorMessage: 'next' })),
    )
    await go('broken')
    expect(contextChangeHandler.execute().allow).toBe(false)
    await go('search')
    expect(contextChangeHandler.execute()).toEqual({ allow: true, errorMessage: 'next' })
  })
})

it('shows the back links of the open state, of its parent, or else those shown before', async () => {
  await go('search.list')
  show(<ZkBackLinks />)
  const links = () => screen.getAllByRole('link').map(link => link.title)
  const seen = [links()]
  for (const state of ['patient', 'plain']) {
    await go(state)
    seen.push(links())
  }
  expect(seen).toEqual([['fa-home'], ['fa-users'], ['fa-users']])
})

it('gives a link for each kind that a record describes, closes dialogs first, and marks the open state', async () => {
  const calls: string[] = []
  page.services.backlinkService.setUrls([
    {
      label: '<b onclick="steal()">Ward</b><script>steal()</script>',
      action: () => calls.push('action'),
      state: 'search',
      icon: 'fa-users',
    },
  ])
  page.services.backlinkService.addUrl({ state: 'plain', text: 'PLAIN' })
  show(<ZkBackLinks closeAllDialogs={() => calls.push('close')} />)
  await userEvent.click(screen.getByRole('button'))
  expect([screen.getByRole('button').innerHTML, calls]).toEqual(['<b>Ward</b>', ['close', 'action']])
  expect(screen.getByRole('link', { name: 'BACK_LINK_KEY' }).getAttribute('href')).toBe('#/search')
  expect(screen.queryByRole('link', { current: true })).toBeNull()
  await go('plain')
  expect(screen.getByRole('link', { current: true }).textContent).toBe('PLAIN')
})

it('covers the page during each state change, however it ends', async () => {
  const { spinner, stateChangeSpinner } = page.services
  const [shown, hidden] = [vi.spyOn(spinner, 'show'), vi.spyOn(spinner, 'hide')]
  stateChangeSpinner.activate()
  for (const state of ['search', 'broken', 'patient']) await go(state)
  expect(shown).toHaveBeenCalledTimes(3)
  expect(hidden.mock.calls.map(([handle]) => handle)).toEqual(
    expect.arrayContaining(shown.mock.results.map(result => result.value)),
  )
})

it('offers one button for each action of a confirm box, which the action closes, and so does leaving its screen', async () => {
  const remove = vi.fn((close: () => void) => close())
  const ask = () =>
    act(() =>
      page.services.confirmBox({
        scope: { message: 'Delete the program?', cancel: () => undefined, delete: remove },
        actions: ['cancel', 'delete'],
      }),
    )
  const { unmount } = show(<ConfirmBoxes />)
  ask()
  unmount()
  show(<ConfirmBoxes />)
  expect(screen.queryByRole('dialog')).toBeNull()
  ask()
  expect(screen.getByText('Delete the program?')).toBeTruthy()
  await userEvent.click(screen.getByRole('button', { name: 'Annuler' }))
  expect(screen.getAllByRole('button').map(button => button.id)).toEqual(['', 'cancel', 'delete'])
  await userEvent.click(screen.getByRole('button', { name: 'delete' }))
  expect([remove.mock.calls.length, screen.queryByRole('button')]).toEqual([1, null])
})

it('asks before the page is closed once work may be unsaved, until the back links are gone', () => {
  const { unmount } = show(<Editor />)
  const asks = () => window.onbeforeunload?.(new Event('beforeunload') as BeforeUnloadEvent)
  expect(asks()).toBeUndefined()
  page.services.pageEvents.emit('event:pageUnload')
  expect(asks()).toBe('BROWSER_CLOSE_DIALOG_MESSAGE_KEY')
  unmount()
  expect(asks()).toBeUndefined()
})

it('brings the focus to the first field that stopped a save', () => {
  vi.useFakeTimers()
  show(<Form />)
  page.services.pageEvents.emit('event:errorsOnForm')
  vi.advanceTimersByTime(10)
  expect(document.activeElement?.textContent).toBe('No')
  vi.useRealTimers()
})

it('ignores presses while an action runs, and is free again after any end', async () => {
  const single = new SingleAction()
  const save = vi.fn<() => unknown>()
  save.mockRejectedValueOnce(new Error('no network')).mockImplementationOnce(() => {
    throw new Error('not a promise')
  })
  const first = single.run(save)
  await single.run(save)
  expect(save).toHaveBeenCalledTimes(1)
  await expect(first).rejects.toThrow('no network')
  await expect(single.run(save)).rejects.toThrow('not a promise')
  await single.run(save)
  expect(save).toHaveBeenCalledTimes(3)
})
