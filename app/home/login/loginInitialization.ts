import { OWN_LANGUAGES } from '../../common/i18n/mergeLocaleFilesService'
import { HttpFailure } from '../../common/page/http/http'
import type { LoginLocation } from '../../common/records/metadata'
import { byDisplay } from '../../common/strategies/loginLocation'
import type { HomeServices } from '../homeServices'

type Services = Pick<
  HomeServices,
  | 'localeService'
  | 'locationService'
  | 'mergeLocaleFilesService'
  | 'messagingService'
  | 'offlineDbInitialization'
  | 'offlineService'
  | 'spinner'
>

const LAST_SHOWN = 'lastLoginData'

export interface LoginData {
  readonly locations: readonly LoginLocation[]
  readonly locales: readonly string[]
  /** It is what the screen showed last time, and is still to be read anew. */
  readonly isOld?: boolean
}

const languageOf = (locale: string) => locale.slice(0, 2)

/** For Mexico's Spanish, the app's own. */
const ownOf = (locale: string) => OWN_LANGUAGES.find(own => languageOf(own) === languageOf(locale))

/** A login works without the list of languages, and the page has told what the server answered. */
async function readLocales({ localeService, mergeLocaleFilesService }: Services): Promise<readonly string[]> {
  try {
    const answer = await localeService.allowedLocalesList()
    const allowed = answer?.data.replace(/\s/g, '').split(',').filter(Boolean) ?? []
    // In a language without texts the screens would be in English.
    const hasTexts = await Promise.all(allowed.map(language => mergeLocaleFilesService.hasTexts('home', language)))
    return [...new Set(allowed.flatMap((language, place) => (hasTexts[place] ? language : (ownOf(language) ?? []))))]
  } catch (failure) {
    if (failure instanceof HttpFailure) return []
    throw failure
  }
}

export async function readLoginData(services: Services): Promise<LoginData> {
  const { locationService, offlineService } = services
  if (offlineService.isOfflineApp()) await services.offlineDbInitialization()
  const [{ data }, locales] = await Promise.all([locationService.getAllByTag('Login Location'), readLocales(services)])
  const read = { locations: byDisplay(data.results), locales }
  if (offlineService.isOfflineApp()) offlineService.setItem(LAST_SHOWN, { ...read, isOld: true } satisfies LoginData)
  return read
}

/**
 * What the login screen opens with. The store takes as long to open as all the rest of the page, and a login needs
 * nothing else of it: a device that has shown the screen before doesn't wait. A failure is told here; nothing more is
 * left to say of it.
 */
export async function loginInitialization(services: Services): Promise<LoginData> {
  const { messagingService, offlineService, spinner } = services
  const last = offlineService.isOfflineApp() && offlineService.getItem<LoginData>(LAST_SHOWN)
  if (last) return last
  try {
    return await spinner.forPromise(readLoginData(services))
  } catch (failure) {
    messagingService.showMessage('error', failure instanceof HttpFailure ? 'MESSAGE_START_OPENMRS' : String(failure))
    return Promise.reject()
  }
}
