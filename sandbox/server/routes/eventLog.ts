/*
 * Gives devices the feeds of events from the hospital's log, and the markers by which they filter
 * them. A device's address and login location are resolved to one place, whose codes become the
 * markers. The feeds take such markers back as filterBy.
 */
import type { Feed } from '../hospital/eventLog'
import type { Hospital } from '../hospital/hospital'
import { locationByUuid } from '../hospital/locations'
import { type AddressEntry, addressEntries, addressOf, blocksOf, chainOf } from '../hospital/places'
import type { Request, Routes } from '../http/answers'
import { V1 } from '../http/paths'

const events = '/event-log-service/rest/eventlog'
/**
 * The object that filters returns has one key for each of these names, so the two must be kept in
 * step.
 */
const categories = ['patient', 'encounter', 'offline-concepts', 'addressHierarchy', 'parentAddressHierarchy', 'forms']

/** The place whose people a login location looks after: the one that the device found, else the location's own. */
function placeOf(addressUuid: string, locationUuid: string): AddressEntry | undefined {
  // If no entry has this uuid, the last one whose address fields all equal the location's is
  // taken. The result is undefined if none fits.
  const found = addressEntries.find(({ uuid }) => uuid === addressUuid)
  const location = locationByUuid(locationUuid)
  return (
    found ??
    addressEntries.findLast(entry =>
      Object.entries(addressOf(entry)).every(([field, name]) => location?.[field] === name),
    )
  )
}

function filters(request: Request) {
  const { address = '', location = '' } = request.req.param()
  const place = placeOf(address, location)
  // Without a place the markers are empty lists, and the categories are still all present.
  const own = place ? blocksOf(place).map(({ code }) => code) : []
  // Only levels numbered below 3 count as above: from a chain with levels 1, 2, 3 and 4, the codes
  // of 1 and 2 are kept.
  const above = place
    ? chainOf(place)
        .filter(({ level }) => level.levelId < 3)
        .map(({ code }) => code)
    : []
  return {
    patient: own,
    encounter: own,
    addressHierarchy: own,
    parentAddressHierarchy: above,
    'offline-concepts': [],
    forms: [],
  }
}

export const eventLogRoutes = ({ habits, log }: Hospital): Routes => {
  // Binds a feed's name to a handler, so that the five feed routes differ only in that name.
  const feed = (name: Feed) => (request: Request) => {
    const page = log.after(name, request.req.query('uuid'), request.req.queries('filterBy') ?? [])
    // Depending on the hospital's habits, a page without events is sent as an empty body, not as a
    // page with an empty list.
    return habits.answersNothingForNoEvents && page.events.length === 0 ? request.body(null) : page
  }
  return {
    [`GET ${events}/events/patient`]: feed('patient'),
    [`GET ${events}/events/encounter`]: feed('encounter'),
    [`GET ${events}/concepts`]: feed('concepts'),
    [`GET ${events}/forms`]: feed('forms'),
    [`GET ${events}/getAddressHierarchyEvents`]: feed('address'),
    [`GET ${V1}/eventlog/filter/category`]: () => categories,
    [`GET ${V1}/eventlog/filter/markers/:provider/:address/:location`]: filters,
  }
}
