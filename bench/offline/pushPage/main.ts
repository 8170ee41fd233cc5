/*
 * Builds the app's services without its screens and puts three steps on `window` for a benchmark
 * to call from outside the page. Saving comes first, as it sets up the login data and opens the
 * database; the push then empties the queue that saving filled, and the count reads from the store
 * what the push brought back. All three share the one set of services made when the page loads, so
 * they must run on the same page without a reload.
 */
import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../../app/common/offline/sync/syncServices'
import { createPage } from '../../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../../app/common/page/services'
import type { EncounterDraft } from '../../../app/common/records/encounter'
import { deviceStrategies } from '../../../app/common/strategies/device'
import type { DomainServices } from '../../../app/common/strategies/domainServices'

type Services = PageServices & RuntimeServices & StoreServices & SyncServices & DomainServices

const { services } = createPage<Services>(pageServices, runtimeServices, storeServices, syncServices, deviceStrategies)
const {
  encounterService,
  eventQueue,
  offlineDbInitialization,
  offlineDbService: store,
  offlinePush,
  offlineService,
} = services

const pushPage = {
  /** Answers the identifiers of the encounters, which then wait to be sent. */
  async save(drafts: readonly EncounterDraft[]): Promise<string[]> {
    offlineService.setAppPlatform('chrome-app')
    offlineService.setItem('LoginInformation', { currentLocation: { display: 'OPD' } })
    offlineService.setItem('userData', { results: [{ username: 'doctor' }] })
    // The platform, place and user are set before the database is opened and the first encounter
    // is created.
    await offlineDbInitialization()
    const saved: string[] = []
    // One at a time, so the identifiers come back in the order of the drafts.
    for (const draft of drafts) saved.push((await encounterService.create(draft)).data.encounterUuid)
    return saved
  },

  async push() {
    // The queue is asked only after the push has ended, since the fields are evaluated in order.
    return { result: await offlinePush(), isEmpty: await eventQueue.isEmpty() }
  },

  /** How many of the encounters have the server's identifiers of their prescription and of their visit. */
  async countAnswered(uuids: readonly string[]): Promise<number> {
    const isAnswered = async (uuid: string) => {
      const encounter = (await store.getEncounterByEncounterUuid(uuid))?.encounter
      // A missing encounter, an empty list of drug orders or a missing identifier each give a
      // value that the filter below drops.
      return encounter?.drugOrders?.[0]?.uuid && encounter.visitUuid
    }
    return (await Promise.all(uuids.map(isAnswered))).filter(Boolean).length
  },
}

export type PushPage = typeof pushPage

Object.assign(window, { pushPage })
