import type { UIRouter } from '@uirouter/core'

/**
 * Keeps the person on the screen until a save is answered. Over the next patient's page a failure would read as hers, and
 * what was typed would be lost.
 */
export async function stayUntilSaved<T>(router: UIRouter, save: () => Promise<T>): Promise<T> {
  const endStay = router.transitionService.onBefore({}, move => move.dynamic(), { priority: 1 })
  try {
    return await save()
  } finally {
    endStay()
  }
}
