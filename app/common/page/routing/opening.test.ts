/*
 * Checks that a failed first move is noticed both ways: through `onError` when `start` ran
 * earlier, and from the router's transition history when it runs afterwards.
 */
import { expect, it } from 'vitest'
import { NotedNavigation } from '../../../../tests/device/notedNavigation'
import { OpeningController } from './opening'
import { createRouter } from './startPage'

it.each(['before', 'after'])('offers another try when the first move fails %s the page is drawn', async when => {
  const router = createRouter()
  router.stateService.defaultErrorHandler(() => undefined)
  // A rejected resolve ends the move with type ERROR, the only type that `start` notes.
  const resolve = [{ token: 'user', deps: [], resolveFn: () => Promise.reject(new Error('No answer')) }]
  router.stateRegistry.register({ name: 'list', resolve })
  const opening = new OpeningController({ navigation: new NotedNavigation(), router })
  if (when === 'after') opening.start()
  await expect(router.stateService.go('list')).rejects.toBeDefined()
  if (when === 'before') opening.start()
  expect(opening.hasFailed).toBe(true)
  router.dispose()
})
