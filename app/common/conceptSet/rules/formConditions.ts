import { anything, byNameOf, record } from '../../appFramework/settings/kinds'
import { tellMisspelt } from '../../appFramework/settings/scriptRecords'
import type { SettingNames } from '../../appFramework/settings/settingNames'
import type { ConfigFaults } from '../../page/configFaults'
import { failureStatus, type Http } from '../../page/http/http'
import type { MessagingService } from '../../page/messages/messages'
import { SCRIPT_NAMESPACES } from '../../page/scripts/hospitalScripts'
import { NO_RETURN, type Script, ScriptFailure } from '../../page/scripts/script'
import type { Scripts } from '../../page/scripts/scripts'
import type { ConfigFileSource } from '../../strategies/domainServices'
import type { Constants } from '../../util/constants/constants'
import type { KnownConcepts } from '../concepts/knownConcepts'

interface Services {
  readonly configFaults: Pick<ConfigFaults, 'tell'>
  readonly constants: Pick<Constants, 'baseUrl'>
  readonly http: Pick<Http, 'get'>
  readonly knownConcepts: Pick<KnownConcepts, 'names'>
  readonly loadConfigService: ConfigFileSource
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly offlineService: { isOfflineApp(): boolean }
  readonly scripts: Scripts
  readonly settingNames: Pick<SettingNames, 'note' | 'tellUnknownSoon'>
}

const HOLDER = ['Zanvik', 'ConceptSet', 'FormConditions']
const TABLES = ['rules', 'rulesOverride']
const MODULE = 'clinical'
const FILE = `${MODULE}/formConditions.js`
/** Where a rule stands, as people are told. */
export const placeOfRule = (name: string) => `${FILE}: rules.${name}`
const NOT_FOUND = 404

/** Asked for the reason why a drug is stopped, which is no field of a form. */
export const STOP_RULE = 'Medication Stop Reason'
/** A rule of any other name never runs. */
const NAMES = record({ rules: byNameOf('concept spelt', anything, [STOP_RULE]) })

type Rule = (...values: readonly unknown[]) => unknown

/** An entry of the overrides takes the place of the rule of its name; null takes the rule away. */
function rulesOf(script: Script): Map<string, Rule> {
  const rules = new Map<string, Rule>()
  for (const table of TABLES) {
    for (const name of script.names([...HOLDER, table])) {
      const path = [...HOLDER, table, name]
      if (script.has(path)) rules.set(name, (...values) => script.call(path, values))
      else rules.delete(name)
    }
  }
  return rules
}

/** The implementation's rules, by name. Every page has those of the clinical configuration. */
export class FormConditions {
  private rules: ReadonlyMap<string, Rule> = new Map()
  private loading: Promise<void> | undefined

  constructor(private readonly services: Services) {}

  /**
   * Once for a page. Fails, and may be asked again, while the script cannot be fetched. A script that is missing, or
   * that fails, leaves no rules; the person is told of the failure.
   */
  load(): Promise<void> {
    this.loading ??= this.install().catch(failure => {
      if (failure instanceof ScriptFailure) return this.services.messagingService.showMessage('error', failure.message)
      this.loading = undefined
      throw failure
    })
    return this.loading
  }

  has(name: string): boolean {
    return this.rules.has(name)
  }

  /** The rule gets copies of the values. Nothing without such a rule; fails when the rule does. */
  run<T = unknown>(name: string, ...values: readonly unknown[]): T | undefined {
    return this.rules.get(name)?.(...values) as T | undefined
  }

  private async install(): Promise<void> {
    const { configFaults, knownConcepts, scripts, settingNames } = this.services
    const text = await this.read()
    if (typeof text !== 'string' || !text) return
    await scripts.ready()
    const script = scripts.load(text, { namespaces: SCRIPT_NAMESPACES['formConditions.js'], file: FILE })
    this.rules = rulesOf(script)
    tellMisspelt(script, HOLDER, TABLES, configFaults, FILE)
    for (const table of TABLES)
      for (const name of script.names([...HOLDER, table]).filter(each => script.isSilent([...HOLDER, table, each])))
        if (this.has(name)) configFaults.tell(NO_RETURN, placeOfRule(name))
    settingNames.note(FILE, NAMES, () => ({ rules: Object.fromEntries(this.rules) }))
    settingNames.tellUnknownSoon(async () => knownConcepts.names)
  }

  private async read(): Promise<unknown> {
    const { constants, http, loadConfigService, offlineService } = this.services
    const address = `${constants.baseUrl}${FILE}`
    if (offlineService.isOfflineApp()) return (await loadConfigService.loadConfig(address, MODULE)).data
    try {
      return (await http.get(address, { asText: true, expected: [NOT_FOUND] })).data
    } catch (failure) {
      if (failureStatus(failure) === NOT_FOUND) return undefined
      throw failure
    }
  }
}
