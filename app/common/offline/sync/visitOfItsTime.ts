import { wholeSecond } from '../../domain/orders/drugs/drugTimes'
import { spans, startOf, visitOfTime } from '../../domain/visits/visitOfTime'
import { hasList, isRecord } from '../../page/http/answers'
import { type Http, isWithoutAnswer } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { EncounterDraft, EncounterTransaction, VisitRecord } from '../../records/encounter'
import type { Constants } from '../../util/constants/constants'
import { DateUtil } from '../../util/dates/dateUtil'

interface Asking {
  readonly constants: Pick<Constants, 'RESTWS_V1' | 'visitUrl'>
  readonly http: Pick<Http, 'get'>
}

interface Services extends Asking {
  readonly constants: Asking['constants'] &
    Pick<Constants, 'ServerDateTimeFormat' | 'visitTypeUrl' | 'zanvikVisitLocationUrl'>
  readonly http: Pick<Http, 'get' | 'post'>
}

type Visit = VisitRecord & Readonly<Partial<Record<'location' | 'visitType', { readonly uuid: string } | null>>>

const FIELDS = 'custom:(uuid,visitType:(uuid),location:(uuid),startDatetime,stopDatetime)'
/** Why the server refuses a visit is of no help to anybody: what counts is the encounter. */
const QUIET = { expected: [400, 403, 404, 500] }

const isVisit = (data: unknown) => isRecord(data) && typeof data.uuid === 'string'

/** What the server answers, or nothing if it refuses to. */
const unlessRefused = <T>(answer: Promise<T>): Promise<T | undefined> =>
  answer.catch(failure => (isWithoutAnswer(failure) ? Promise.reject(failure) : undefined))

/** A record of the server, or nothing if it gives none. */
const told = async <T>({ http }: Pick<Asking, 'http'>, url: string, v?: string) =>
  (await unlessRefused(http.get<T | undefined>(url, { ...QUIET, fresh: true, params: { v } })))?.data

/** All of a patient's visits, as they are now. */
async function visitsOf({ constants, http }: Asking, patient: string): Promise<readonly Visit[]> {
  const params = { patient, includeInactive: true, v: FIELDS }
  return (
    await http.get<Results<Visit>>(constants.visitUrl, { ...QUIET, fresh: true, params, accepts: hasList('results') })
  ).data.results
}

/** Of a visit that an encounter begins: the type that this names, and the place to which its location belongs. */
async function kindOf(services: Services, { locationUuid, visitType }: EncounterDraft) {
  const { visitTypeUrl, zanvikVisitLocationUrl } = services.constants
  const types = await told<Results<{ uuid: string; display?: string }>>(services, visitTypeUrl)
  const location = encodeURIComponent(String(locationUuid))
  return {
    visitType: types?.results?.find(({ display }) => display === visitType)?.uuid,
    location: (await told<{ uuid?: string }>(services, `${zanvikVisitLocationUrl}/${location}`))?.uuid,
  }
}

/**
 * The visit of the day on which an encounter was recorded, if another one that is open has begun since. What is missing of
 * it is made: somebody may have been here before a visit was opened, or on a day of which the server knows nothing yet.
 */
async function visitBefore(services: Services, encounter: EncounterDraft): Promise<string | undefined> {
  const { constants, http } = services
  const date = DateUtil.parse(encounter.encounterDateTime)
  if (!date) return undefined
  const visits = await visitsOf(services, encounter.patientUuid)
  const at = wholeSecond(Number(date))
  const open = visits.find(visit => !visit.stopDatetime && startOf(visit) > at)
  if (!open) return undefined
  const visit = visitOfTime(visits, date)
  if (visit && spans(at)(visit)) return visit.uuid

  const inServerFormat = (moment: Date) => DateUtil.getDateTimeInSpecifiedFormat(moment, constants.ServerDateTimeFormat)
  const saved = { ...QUIET, accepts: isVisit }
  const startDatetime = inServerFormat(date)
  if (visit) {
    await http.post(`${constants.visitUrl}/${encodeURIComponent(visit.uuid)}`, { startDatetime }, saved)
    return visit.uuid
  }
  const { location = open.location?.uuid, visitType = open.visitType?.uuid } = await kindOf(services, encounter)
  const made = {
    patient: encounter.patientUuid,
    visitType,
    location,
    startDatetime,
    stopDatetime: inServerFormat(DateUtil.addSeconds(DateUtil.addDays(DateUtil.getDate(date), 1), -1)),
  }
  return (await http.post<Visit>(constants.visitUrl, made, saved)).data.uuid
}

interface Placed {
  readonly encounterDatetime: string
  readonly visit?: { readonly uuid: string } | null
}

const PLACE = '(encounterDatetime,visit:(uuid))'

async function presentVisit(services: Asking, encounterUuid: string): Promise<string | undefined> {
  const url = `${services.constants.RESTWS_V1}/encounter/${encodeURIComponent(encounterUuid)}`
  return (await told<Placed>(services, url, `custom:${PLACE}`))?.visit?.uuid
}

/**
 * What to send in place of an encounter that the server has refused. Some put all into the visit that is open, and refuse
 * what lies before that, unless it names a visit of its own time. One that has moved to another visit is found only there.
 */
export async function inVisitOfItsTime<Encounter extends EncounterDraft>(
  services: Services,
  encounter: Encounter,
): Promise<Encounter | undefined> {
  const { encounterUuid, visitUuid: named } = encounter
  const visitUuid = await (named
    ? presentVisit(services, String(encounterUuid))
    : unlessRefused(visitBefore(services, encounter)))
  return visitUuid && visitUuid !== named ? { ...encounter, visitUuid } : undefined
}

type Place = Pick<EncounterTransaction, 'encounterDateTime' | 'visitUuid'>

/** The time and the visit of an observation's encounter, if the server tells. */
async function placeOf(services: Asking, uuid: string): Promise<Place | undefined> {
  const url = `${services.constants.RESTWS_V1}/obs/${encodeURIComponent(uuid)}`
  const found = await told<{ readonly encounter?: Placed | null }>(services, url, `custom:(encounter:${PLACE})`)
  const { encounterDatetime, visit } = found?.encounter ?? {}
  return visit ? { encounterDateTime: encounterDatetime, visitUuid: visit.uuid } : undefined
}

/** Of a patient who has gone home: where an observation was recorded, and all visits, which are over. */
interface Past {
  readonly place: Place
  readonly visits: readonly Visit[]
}

const isOpen = ({ stopDatetime }: Visit) => !stopDatetime

/** Nothing while a visit is open, or if the server doesn't tell. */
export async function pastOf(services: Asking, patientUuid: string, uuid: string): Promise<Past | undefined> {
  const visits = await unlessRefused(visitsOf(services, patientUuid))
  if (!visits || visits.some(isOpen)) return undefined
  const place = await placeOf(services, uuid)
  return place && { place, visits }
}

/**
 * The same for a device, which asks while somebody is writing. It waits for one answer's time in all, and doesn't send them
 * to the login for want of a session. Fails if the server doesn't tell of the visits.
 */
export async function pastInPassing(
  { constants, http }: Asking,
  patientUuid: string,
  uuid: string,
): Promise<Past | undefined> {
  const expected = [...QUIET.expected, 401]
  const services: Asking = { constants, http: { get: (url, options) => http.get(url, { ...options, expected }) } }
  const [visits, place] = await Promise.all([visitsOf(services, patientUuid), placeOf(services, uuid)])
  return place && !visits.some(isOpen) ? { place, visits } : undefined
}

/**
 * Where to record what is said of that observation: in the encounter that is being written, unless its visit is over. Then,
 * or if there is none, in the observation's own visit: the server would open one that nobody closes. What a device has not
 * sent yet names no visit, so its time tells.
 */
export function besideObservation<Running extends Place & { readonly encounterUuid?: string | null }>(
  running: Running,
  { place, visits }: Past,
): Running | Place {
  const { encounterDateTime, encounterUuid, visitUuid } = running
  if (visitUuid === place.visitUuid) return running
  const isThen = spans(wholeSecond(Number(DateUtil.parse(encounterDateTime))))
  const isOver = visits.some(visit => visit.uuid === visitUuid || isThen(visit))
  return encounterUuid && !isOver ? running : place
}
