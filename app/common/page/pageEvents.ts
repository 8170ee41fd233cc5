import type { AppUpdate } from '../records/appUpdate'
import type { SchedulerStage, SyncOutcome } from '../records/sync'
import type { UserRecord } from '../records/user'

/** Every event between the parts of a page, with what it carries. */
interface PageEventMap {
  'event:serverError': [text: string]
  'event:auth-loginRequired': []
  'event:auth-loggedin': []
  'event:user-credentialsLoaded': [user: UserRecord]
  'event:appExtensions-loaded': []
  'event:errorsOnForm': []
  /** Earlier values are wanted in the form of this concept set. */
  'event:showPrevious': [conceptSetName: string]
  /** With one of the dashboard's tabs. None is left after the last has been closed. */
  'event:switchDashboard': [tab: object | undefined]
  'event:printDashboard': [tab?: object]
  'event:printVisitTab': []
  /** Unsaved work may exist from now on: closing the page asks first. */
  'event:pageUnload': []
  /**
   * The stage that synchronisation has reached, null when none runs; `restart` asks for one new periodic job in place
   * of all others.
   */
  schedulerStage: [stage: SchedulerStage, restart?: boolean]
  /** A synchronisation has ended, for better or worse; its stage event alone cannot tell which. */
  syncEnded: [outcome: SyncOutcome]
  /** The synchronisation that somebody asked for has reached the server: what a screen shows may be outdated. */
  'event:synchronised': []
  /** There is a newer version of the app that the person should get now. */
  updateOffered: [update: AppUpdate]
}

type Listener<K extends keyof PageEventMap> = (...payload: PageEventMap[K]) => void

/** Delivers at once and in order. A listener that fails is reported and does not stop the others. */
export class PageEvents {
  private readonly listeners = new Map<keyof PageEventMap, Set<Listener<never>>>()

  on<K extends keyof PageEventMap>(name: K, listener: Listener<K>): () => void {
    const own: Listener<K> = (...payload) => listener(...payload)
    const all = this.listeners.get(name) ?? new Set()
    this.listeners.set(name, all.add(own as Listener<never>))
    return () => void all.delete(own as Listener<never>)
  }

  emit<K extends keyof PageEventMap>(name: K, ...payload: PageEventMap[K]): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) {
      try {
        ;(listener as Listener<K>)(...payload)
      } catch (failure) {
        reportError(failure)
      }
    }
  }
}
