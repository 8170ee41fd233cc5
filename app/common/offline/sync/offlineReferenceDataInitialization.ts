import { hasList, isList, isPage, isRecord, isSetting } from '../../page/http/answers'
import { failureStatus, type Http, HttpFailure, NO_ANSWER, WRONG_ANSWER } from '../../page/http/http'
import type { MessagingService } from '../../page/messages/messages'
import type { PageEvents } from '../../page/pageEvents'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import { type StoreChoice, storeOf } from '../store/storeOf'
import { askForChanged, logErrorAnswer } from './download'
import type { LoggingService } from './loggingService'

/** Answers that are text, whatever they look like. */
const TEXTS = new Set(['LocaleList', 'DefaultEncounterType', 'NonCodedDrugConcept'])
const isRecordOrUnset = (data: unknown) => isRecord(data) || !data
/** What is due under each key. All others are lists of `results`. */
const SHAPES: Readonly<Record<string, (data: unknown) => boolean>> = {
  ...Object.fromEntries([...TEXTS].map(key => [key, isSetting])),
  IdentifierTypes: isList,
  AddressHierarchyLevels: isList,
  Genders: isRecordOrUnset,
  RelationshipTypeMap: isRecordOrUnset,
  encounterSessionDuration: data => isSetting(data) && Number.isFinite(Number(data)),
  RegistrationConcepts: isRecord,
  PatientConfig: isRecord,
  DrugOrderConfig: isRecord,
}
/** A hospital writes these records by hand. The app can do without one that has a slip, and without no other. */
const WRITTEN_BY_HAND = new Set(['Genders', 'RelationshipTypeMap'])
/** Storing it also fills the current patient database, which may be a new one. */
const ALWAYS_ASKED = 'PersonAttributeType'
const FORBIDDEN = 403

interface Services extends StoreChoice {
  readonly constants: Pick<
    Constants,
    'hostURL' | 'offlineErrorMessages' | 'authenticatedReferenceDataMap' | 'unAuthenticatedReferenceDataMap'
  >
  readonly http: Pick<Http, 'get'>
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly pageEvents: PageEvents
}

/** Downloads the server answers that the services on the device rest on: before the login only what the login needs. */
export const offlineReferenceDataInitialization =
  (services: Services) =>
  async (isAuthenticated: boolean): Promise<void> => {
    const { authenticatedReferenceDataMap, unAuthenticatedReferenceDataMap } = services.constants
    const items = { ...(isAuthenticated && authenticatedReferenceDataMap), ...unAuthenticatedReferenceDataMap }
    for (const [path, key] of Object.entries(items)) {
      try {
        if ((await downloadItem(services, path, key)) !== 200) return
      } catch (failure) {
        await passOver(services, key, failure)
      }
    }
  }

async function downloadItem(services: Services, path: string, key: string): Promise<number> {
  const store = storeOf(services)
  const stored = await store.getReferenceData(key)
  const options = TEXTS.has(key) ? { asText: true, headers: { Accept: 'text/plain' } } : {}
  const etag = key === ALWAYS_ASKED ? null : stored?.etag
  const answer = await askForChanged(services.http, services.constants.hostURL + path, etag, {
    ...options,
    accepts: SHAPES[key] ?? hasList('results'),
    expected: stored ? [FORBIDDEN] : [],
  }).catch(failure => {
    // A colleague has fetched it. Whoever may not read it needs the records that come after it all the same.
    if (stored && failureStatus(failure) === FORBIDDEN) return undefined
    throw failure
  })
  if (answer?.status === 200) await store.insertReferenceData(key, answer.data, answer.header('ETag'))
  return answer?.status ?? 200
}

/**
 * The stored copy stays when it is current, or the new one has a slip or cannot be stored. Any other trouble ends the
 * download.
 */
async function passOver(services: Services, key: string, failure: unknown): Promise<void> {
  if (!(failure instanceof HttpFailure)) return diagnosticLog(`The reference data ${key} could not be stored`, failure)
  const { data, status } = failure
  if (status !== NO_ANSWER && status < 400) return
  await logErrorAnswer(services.loggingService, failure)
  if (status === WRONG_ANSWER && WRITTEN_BY_HAND.has(key) && !isPage(data)) return
  const { networkError, openmrsServerError } = services.constants.offlineErrorMessages
  const message = status === NO_ANSWER ? networkError : status >= 500 ? openmrsServerError : undefined
  if (message) services.messagingService.showMessage('error', message)
  services.pageEvents.emit('schedulerStage', null, true)
  throw message ? Object.assign(new Error(message), { status, data: message }) : failure
}
