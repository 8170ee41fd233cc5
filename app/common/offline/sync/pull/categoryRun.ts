import type { Marker } from '../../../records/metadata'
import { inOrder } from '../../../util/calls/inOrder'
import { grouped } from '../../store/groupedWrite'
import { storeOf } from '../../store/storeOf'
import { EventFeed } from './eventFeed'
import { type ReadObject, readEvent, reportObject, widthOf } from './objectReader'
import { type Along, storeWhatCanBe } from './objectStorage'
import type { Pull } from './pullServices'

export async function markerOf({ services }: Pull, category: string): Promise<Marker> {
  const marker = await storeOf(services).getMarker(category)
  if (!marker) throw new Error(`Nothing tells from where on the events of ${category} are to be read`)
  return marker
}

/** Reads and stores everything that the event log tells of a category since the last time. */
export async function runCategory(pull: Pull, category: string): Promise<void> {
  const marker = await markerOf(pull, category)
  const markRead: Along = ({ eventUuid }) => [grouped('insertMarker', category, eventUuid, marker.filters)]
  await readEvents(pull, marker, markRead)
}

/** Reads and stores what has happened after a marker. */
export async function readEvents(pull: Pull, marker: Marker, along?: Along): Promise<void> {
  const { services } = pull
  const feed = new EventFeed(services, marker)
  const store = async (objects: readonly ReadObject[]) => {
    await storeWhatCanBe(pull, objects, along)
    services.initSyncInfo.saved(marker.markerName, objects.length)
  }
  try {
    await inOrder(feed.events(), event => readEvent(pull, event), store, widthOf(pull))
  } catch (failure) {
    if (failure !== feed.pageFailure) await reportObject(pull, failure)
    throw failure
  }
}
