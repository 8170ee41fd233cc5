import type { MessagingService } from '../../page/messages/messages'
import type { Scripts } from '../../page/scripts/scripts'
import type { LoginInformation, UserRecord } from '../../records/user'
import { BrokenFile } from '../../util/brokenFile'
import type { Constants } from '../../util/constants/constants'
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

/** Whom the patient database follows: who logged in last, and where. */
export function lastLogin({ constants, offlineService }: Pick<Services, 'offlineService'> & LoginKey) {
  const locationName = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation?.display
  if (!locationName) return undefined
  const user = offlineService.getItem<{ readonly results: readonly UserRecord[] }>('userData')?.results[0]
  if (!user) throw new Error('Nothing is stored of the user who logged in')
  return { username: user.username, locationName }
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

  /** Fails for a bundle without a rule, or whose rule names no database for the last login. */
  async checkRule(files: Readonly<Record<string, unknown>>): Promise<void> {
    const rule = files[`${RULE}.js`]
    const login = lastLogin(this.services)
    if (typeof rule !== 'string') throw new BrokenFile(new Error('There is no rule'), FILE)
    if (login) await this.applyRule(rule, login.username, login.locationName)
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
