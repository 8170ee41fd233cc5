import { HttpFailure } from '../../../page/http'
import type { Marker } from '../../../records/metadata'
import { inOrder } from '../../../util/inOrder'
import type { GroupedWrite } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { EventFeed } from './eventFeed'
import { grouped } from './groupedWrite'
import { type ReadObject, readObject } from './objectReader'
import { storeWhatCanBe } from './objectStorage'
import type { KnownTypes } from './preparePatient'
import type { PullServices } from './pullServices'

/** A browser has six connections to a server. */
const WIDTH = { lanes: 6, ahead: 200 }

export async function markerOf(services: PullServices, category: string): Promise<Marker> {
  const marker = await storeOf(services).getMarker(category)
  if (!marker) throw new Error(`Nothing tells from where on the events of ${category} are to be read`)
  return marker
}

/** Reads and stores everything that the event log tells of a category since the last time. The marker keeps its own filters. */
export async function runCategory(services: PullServices, types: KnownTypes, category: string, filters?: readonly string[] | null): Promise<void> {
  const marker = await markerOf(services, category)
  const markRead = ({ eventUuid }: ReadObject) => [grouped('insertMarker', category, eventUuid, marker.filters)]
  await readEvents(services, types, { ...marker, filters: filters ?? marker.filters }, markRead)
}

/** Reads and stores what has happened after a marker. Answers the last event. */
export async function readEvents(
  services: PullServices,
  types: KnownTypes,
  marker: Marker,
  along: (last: ReadObject) => readonly GroupedWrite[],
): Promise<string | null> {
  const feed = new EventFeed(services, marker)
  const store = async (objects: readonly ReadObject[]) => {
    await storeWhatCanBe(services, objects, along)
    services.initSyncInfo.saved(marker.markerName, objects.length)
  }
  try {
    await inOrder(feed.events(), event => readObject(services, types, event), store, WIDTH)
    return feed.last
  } catch (failure) {
    if (failure !== feed.failure) await reportObject(services, failure)
    throw failure
  }
}

/** After an object that cannot be read or stored, the periodic synchronisation begins anew. */
export async function reportObject({ loggingService, pageEvents }: PullServices, failure: unknown): Promise<void> {
  if (failure instanceof HttpFailure && failure.status >= 400) await loggingService.logSyncError(failure.url, failure.status, failure.data)
  pageEvents.emit('schedulerStage', null, true)
}
