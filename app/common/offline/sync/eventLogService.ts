import { hasFieldsLike, isList, isRecord } from '../../page/http/answers'
import type { Http, HttpAnswer, RequestOptions } from '../../page/http/http'
import type { AddressMatch, Marker } from '../../records/metadata'
import type { Constants } from '../../util/constants/constants'
import { PATIENCE } from './download'

/** Something that changed at the server: `object` is the path at which it can be read, `category` says what it is. */
export interface LogEvent {
  readonly uuid?: string | null
  readonly category: string
  readonly object: string
}

export interface EventPage {
  readonly events?: readonly LogEvent[] | null
  readonly pendingEventsCount?: number
}

const feeds = {
  patient: 'eventLogServicePatientUrl',
  encounter: 'eventLogServiceEncounterUrl',
  'offline-concepts': 'eventLogServiceConceptUrl',
  addressHierarchy: 'addressEventLogServiceUrl',
  parentAddressHierarchy: 'addressEventLogServiceUrl',
  forms: 'eventLogServiceFormUrl',
} as const satisfies Record<string, keyof Constants>

const isPlaces = (data: unknown) => isList(data) && data.every(each => isRecord(each) && typeof each.name === 'string')
const isFilters = (data: unknown) => isRecord(data) && Object.values(data).every(isList)

/** Who sets a device up is told by that page. A later synchronisation does without the answer, and nobody can act on it. */
const UNTOLD: RequestOptions = { expected: [400, 403, 404, 500] }

interface Services {
  readonly constants: Constants
  readonly http: Pick<Http, 'get'>
}

/** Every request that reads the server's event log and what belongs to it. */
export class EventLogService {
  constructor(private readonly services: Services) {}

  async getEventsFor(
    category: string,
    marker: Pick<Marker, 'filters' | 'lastReadEventUuid'>,
  ): Promise<{ readonly data?: EventPage | null }> {
    const feed = Object.hasOwn(feeds, category) ? feeds[category as keyof typeof feeds] : undefined
    if (!feed) return {}
    const params = { filterBy: marker.filters, uuid: marker.lastReadEventUuid }
    return this.services.http.get<EventPage>(this.services.constants[feed], {
      params,
      patience: PATIENCE,
      // Without events the answer may have no body.
      accepts: data => !data || hasFieldsLike(/^(events|pendingEventsCount)$/)(data),
    })
  }

  /** Reads a record, unless `options` say what else is due. */
  getDataForUrl<T = unknown>(url: string, options?: RequestOptions): Promise<HttpAnswer<T>> {
    return this.services.http.get<T>(url, { patience: PATIENCE, accepts: isRecord, ...options })
  }

  getAddressForLoginLocation(params: {
    searchString: string
    addressField: string
    limit: number
  }): Promise<HttpAnswer<readonly AddressMatch[]>> {
    const path = '/module/addresshierarchy/ajax/getPossibleAddressHierarchyEntriesWithParents.form'
    return this.getDataForUrl(this.services.constants.openmrsUrl + path, { ...UNTOLD, params, accepts: isPlaces })
  }

  getFilterForCategoryAndLoginLocation(
    providerUuid: string,
    addressUuid: string | null | undefined,
    loginLocationUuid: string,
  ) {
    const place = [providerUuid, addressUuid ?? 'null', loginLocationUuid].map(encodeURIComponent).join('/')
    return this.getDataForUrl<Readonly<Record<string, readonly string[]>>>(
      `${this.services.constants.eventlogFilterUrl}/markers/${place}`,
      { ...UNTOLD, accepts: isFilters },
    )
  }

  getEventCategoriesToBeSynced(): Promise<HttpAnswer<readonly string[]>> {
    return this.getDataForUrl(`${this.services.constants.eventlogFilterUrl}/category`, { accepts: isList })
  }
}
