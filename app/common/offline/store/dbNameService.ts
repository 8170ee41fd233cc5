import type { MessagingService } from '../../page/messages/messages'
import type { Scripts } from '../../page/scripts/scripts'
import type { LoginInformation, UserRecord } from '../../records/user'
import { BrokenFile } from '../../util/brokenFile'
import type { Constants } from '../../util/constants/constants'
import { InitialSyncStatus } from '../initialSyncStatus'
import type { OfflineService } from '../offlineService'
import { type StoreChoice, storeOf } from './storeOf'

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'defaultVellicoDb' | 'LoginInformation' | 'offlineErrorMessages'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
  readonly scripts: Pick<Scripts, 'load' | 'ready'>
}

interface LoginKey {
  readonly constants: Pick<Constants, 'LoginInformation'>
}

const RULE = 'dbNameCondition'
/** The record that the implementation's rule gives its function to. */
const HOLDER = 'Zanvik.Common.Offline.dbNameCondition'
const FILE = `${RULE}/${RULE}.js`
const LAST_ANSWER = 'lastDbName'
const LOCATION_NAMES = 'locationNames'

type Place = LoginInformation['currentLocation']
/** By the identifier of a location the names under which somebody has logged in there, the oldest first. */
type LocationNames = Readonly<Record<string, readonly string[]>>

/** Whom the patient database follows: who logged in last, and where. */
export function lastLogin({ constants, offlineService }: Pick<Services, 'offlineService'> & LoginKey) {
  const location = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation
  if (!location?.display) return undefined
  const user = offlineService.getItem<{ readonly results: readonly UserRecord[] }>('userData')?.results[0]
  if (!user) throw new Error('Nothing is stored of the user who logged in')
  return { username: user.username, location }
}

/** A new rule may no longer know a location by a former name. */
function withoutBrokenRule(failure: unknown): undefined {
  if (!(failure instanceof BrokenFile)) throw failure
}

/** Tells which patient database belongs to a user at a login location. */
export class DbNameService {
  constructor(private readonly services: Services) {}

  async getDbName(username: string, locationName: string | undefined): Promise<string> {
    const { constants, offlineService } = this.services
    if (!offlineService.getItem('allowMultipleLoginLocation')) return constants.defaultVellicoDb
    const rule = await this.readRule()
    // Every page asks at its start, and the engine that runs the rule takes longer to start than the page.
    const question = JSON.stringify([rule, username, locationName])
    const last = offlineService.getItem<{ readonly question: string; readonly name: string }>(LAST_ANSWER)
    if (last?.question === question) return last.name
    const name = await this.applyRule(rule, username, locationName)
    offlineService.setItem(LAST_ANSWER, { question, name })
    return name
  }

  /**
   * The database that holds the records of a location. When the server renames the location they stay where they are:
   * complete, also without a network, and with all that is not sent yet.
   */
  async getDbNameAt(username: string, location: Place): Promise<string> {
    for (const name of this.namesOf(location)) {
      const dbName = await this.getDbName(username, name).catch(withoutBrokenRule)
      if (dbName && new InitialSyncStatus(this.services, dbName, location.uuid).isComplete) return dbName
    }
    return this.getDbName(username, location.display)
  }

  /** To be called for each login. */
  keepName(location: Place): void {
    const { offlineService } = this.services
    const all = offlineService.getItem<LocationNames>(LOCATION_NAMES)
    const names = this.namesOf(location)
    if (names.length !== all?.[location.uuid]?.length)
      offlineService.setItem(LOCATION_NAMES, { ...all, [location.uuid]: names })
  }

  private namesOf({ display = '', uuid }: Place): readonly string[] {
    const names = this.services.offlineService.getItem<LocationNames>(LOCATION_NAMES)?.[uuid] ?? []
    return [...new Set([...names, display])]
  }

  /** Fails for a bundle without a rule, or whose rule names no database for the last login. */
  async checkRule(files: Readonly<Record<string, unknown>>): Promise<void> {
    const rule = files[`${RULE}.js`]
    const login = lastLogin(this.services)
    if (typeof rule !== 'string') throw new BrokenFile(new Error('There is no rule'), FILE)
    if (login) await this.applyRule(rule, login.username, login.location.display)
  }

  private async applyRule(rule: string, username: string, locationName: string | undefined): Promise<string> {
    await this.services.scripts.ready()
    try {
      const name = this.services.scripts
        .load(rule, { namespaces: [HOLDER] })
        .call(`${HOLDER}.get`, [username, locationName])
      if (typeof name !== 'string') throw new Error(`The rule gave no name for ${username} at ${locationName}`)
      return `${name}_db`
    } catch (failure) {
      throw new BrokenFile(failure, FILE)
    }
  }

  private async readRule(): Promise<string> {
    const text = (await storeOf(this.services).getConfig(RULE))?.value?.[`${RULE}.js`]
    if (typeof text === 'string') return text
    const { constants, messagingService } = this.services
    const missing = constants.offlineErrorMessages.dbNameConditionNotPresent
    messagingService.showMessage('error', missing)
    // Callers know this failure by its text.
    return Promise.reject(missing)
  }
}
