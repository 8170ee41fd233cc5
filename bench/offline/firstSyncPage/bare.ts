/** The requests of a download and nothing else: no client, no queue, no store. */

export interface Feed {
  readonly url: string
  readonly filters: readonly string[]
  /** The last event that was read. */
  readonly last: string
}

const LANES = 6

export async function get<T>(url: string): Promise<T> {
  return (await fetch(url)).json()
}

async function* objectsOf({ url, filters, last }: Feed): AsyncGenerator<string> {
  const query = new URLSearchParams([...filters.map(filter => ['filterBy', filter]), ['uuid', last]])
  for (;;) {
    const page = await (await fetch(`${url}?${query}`)).text()
    // A log without new events may answer nothing at all.
    const { events }: { events: { uuid: string; object: string }[] } = JSON.parse(page || '{"events":[]}')
    if (!events.length) return
    for (const { uuid, object } of events) {
      query.set('uuid', uuid)
      yield object
    }
  }
}

export async function readBare(feed: Feed): Promise<void> {
  const objects = objectsOf(feed)
  const lane = async () => {
    for await (const object of objects) {
      const { visitUuid } = await get<{ visitUuid?: string }>(object)
      if (visitUuid) await get(`/openmrs/ws/rest/v1/visit/${visitUuid}`)
    }
  }
  await Promise.all(Array.from({ length: LANES }, lane))
}
