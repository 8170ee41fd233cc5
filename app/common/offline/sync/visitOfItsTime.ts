import { wholeSecond } from '../../domain/orders/drugs/drugTimes'
import { hasList, isRecord } from '../../page/http/answers'
import { type Http, isWithoutAnswer } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { EncounterDraft, VisitRecord } from '../../records/encounter'
import type { Constants } from '../../util/constants/constants'
import { DateUtil } from '../../util/dates/dateUtil'

interface Services {
  readonly constants: Pick<Constants, 'ServerDateTimeFormat' | 'visitTypeUrl' | 'visitUrl' | 'zanvikVisitLocationUrl'>
  readonly http: Pick<Http, 'get' | 'post'>
}

type Visit = VisitRecord & Readonly<Partial<Record<'location' | 'visitType', { readonly uuid: string } | null>>>

const FIELDS = 'custom:(uuid,visitType:(uuid),location:(uuid),startDatetime,stopDatetime)'
/** Why the server refuses a visit is of no help to anybody: what counts is the encounter. */
const QUIET = { expected: [400, 403, 404, 500] }

const isVisit = (data: unknown) => isRecord(data) && typeof data.uuid === 'string'

const startOf = ({ startDatetime }: Visit) => Number(DateUtil.parse(startDatetime))
const endOf = ({ stopDatetime }: Visit) => Number(DateUtil.parse(stopDatetime) ?? Number.POSITIVE_INFINITY)

/** What the server answers, or nothing if it refuses to. */
const unlessRefused = <T>(answer: Promise<T>): Promise<T | undefined> =>
  answer.catch(failure => (isWithoutAnswer(failure) ? Promise.reject(failure) : undefined))

/** Of a visit that an encounter begins: the type that this names, and the place to which its location belongs. */
async function kindOf({ constants, http }: Services, { locationUuid, visitType }: EncounterDraft) {
  const told = async <T>(url: string) => (await unlessRefused(http.get<T | undefined>(url, QUIET)))?.data
  const types = await told<Results<{ uuid: string; display?: string }>>(constants.visitTypeUrl)
  const location = encodeURIComponent(String(locationUuid))
  return {
    visitType: types?.results?.find(({ display }) => display === visitType)?.uuid,
    location: (await told<{ uuid?: string }>(`${constants.zanvikVisitLocationUrl}/${location}`))?.uuid,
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
  const params = { patient: encounter.patientUuid, includeInactive: true, v: FIELDS }
  const options = { ...QUIET, fresh: true, params, accepts: hasList('results') }
  const visits = (await http.get<Results<Visit>>(constants.visitUrl, options)).data.results
  const at = wholeSecond(Number(date))
  const open = visits.find(visit => !visit.stopDatetime && startOf(visit) > at)
  if (!open) return undefined
  const ofThen = visits.find(visit => startOf(visit) <= at && at <= endOf(visit))
  if (ofThen) return ofThen.uuid

  const inServerFormat = (moment: Date) => DateUtil.getDateTimeInSpecifiedFormat(moment, constants.ServerDateTimeFormat)
  const saved = { ...QUIET, accepts: isVisit }
  const startDatetime = inServerFormat(date)
  const laterThatDay = visits.filter(visit => startOf(visit) > at && DateUtil.isSameDate(visit.startDatetime, date))
  const [next] = laterThatDay.sort((one, other) => startOf(one) - startOf(other))
  if (next) {
    await http.post(`${constants.visitUrl}/${encodeURIComponent(next.uuid)}`, { startDatetime }, saved)
    return next.uuid
  }
  const { location = open.location?.uuid, visitType = open.visitType?.uuid } = await kindOf(services, encounter)
  const visit = {
    patient: encounter.patientUuid,
    visitType,
    location,
    startDatetime,
    stopDatetime: inServerFormat(DateUtil.addSeconds(DateUtil.addDays(DateUtil.getDate(date), 1), -1)),
  }
  return (await http.post<Visit>(constants.visitUrl, visit, saved)).data.uuid
}

/**
 * What to send in place of an encounter that the server has refused: some put all into the visit that is open, and refuse
 * what lies before that, unless it names a visit of its own time.
 */
export async function inVisitOfItsTime<Encounter extends EncounterDraft>(
  services: Services,
  encounter: Encounter,
): Promise<Encounter | undefined> {
  if (encounter.visitUuid) return undefined
  const visitUuid = await unlessRefused(visitBefore(services, encounter))
  return visitUuid ? { ...encounter, visitUuid } : undefined
}
