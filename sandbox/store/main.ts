/*
 * Builds the store's services in a browser page and puts `callStore` and the event queue on
 * `window`, where code outside the page can reach them. A call names a face, an operation and its
 * arguments, and both outcomes come back as plain objects.
 */
import { asValue } from 'awilix'
import { platformServices } from '../../app/common/offline/platformServices'
import { type QueueServices, queueServices } from '../../app/common/offline/queue/queueServices'
import { type StoreServices, storeServices } from '../../app/common/offline/store/storeServices'
import { createPage } from '../../app/common/page/createPage'
import { pageServices } from '../../app/common/page/services'

export type Face = 'offlineDbService' | 'androidDbService'

/**
 * Calls one of the store's faces, and answers what it answered or why it failed: of an error, only the text would leave
 * the page.
 */
export type CallStore = (
  face: Face,
  operation: string,
  args: readonly unknown[],
) => Promise<{ readonly answer: unknown } | { readonly failure: object }>

const eventLogService = asValue({ getDataForUrl: () => Promise.reject(new Error('There is no server here')) })
const { services } = createPage<StoreServices & QueueServices>(
  pageServices,
  platformServices,
  storeServices,
  queueServices,
  { eventLogService },
)

const searches = {
  offlineDbService: (parameters: object) => services.offlineSearchDbService.search(parameters),
  androidDbService: (parameters: object) => services.androidDbService.search(parameters),
}

const callStore: CallStore = async (face, operation, args) => {
  try {
    // `search` is the one operation not looked up on the face itself, since `offlineDbService` has
    // its search in another service.
    const work = operation === 'search' ? searches[face] : Reflect.get(services[face], operation)
    return { answer: await work.apply(services[face], args) }
  } catch (failure) {
    if (!(failure instanceof Error)) throw failure
    // Spreading an error copies its own enumerable fields, and `message` is not among them, so it
    // is added by name.
    return { failure: { ...failure, message: failure.message } }
  }
}
Object.assign(window, { callStore, eventQueue: services.eventQueue })
