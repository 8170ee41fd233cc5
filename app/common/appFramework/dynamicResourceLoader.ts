import type { ConfigFaults } from '../page/configFaults'
import type { Http } from '../page/http/http'
import type { MessagingService } from '../page/messages/messages'
import { SCRIPT_NAMESPACES } from '../page/scripts/hospitalScripts'
import { NO_RETURN, type Script, ScriptFailure } from '../page/scripts/script'
import type { Scripts } from '../page/scripts/scripts'
import { diagnosticLog } from '../util/diagnosticLog'
import { tellMisspelt } from './settings/scriptRecords'

const FILE = 'registration/fieldValidation.js'
const VALIDATORS = ['Zanvik', 'Registration', 'customValidator']
const RULES = ['Zanvik', 'Registration', 'AttributesConditions', 'rules']

/** A check that the implementation adds to a field of the patient form. */
interface FieldValidator {
  /** Whether the value is in order. */
  method(fieldName: string, value: unknown, attributeDetails?: unknown): boolean
  /** Key of the text to show when it is not. */
  readonly errorMessage?: string
}

/** By person attribute, or by the path of a field, such as "age.days". */
export type FieldValidators = Readonly<Record<string, FieldValidator>>

/** Says which sections of the patient form, by their keys, are for a patient like this one. */
export type SectionRule = (
  patient: object,
) => { readonly show?: readonly string[]; readonly hide?: readonly string[] } | undefined

interface Services {
  readonly configFaults: Pick<ConfigFaults, 'tell'>
  readonly http: Pick<Http, 'get'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly scripts: Scripts
}

/** Adds what the implementation supplies to a running page. */
export class DynamicResourceLoader {
  /** Empty without a script, or with one that fails. */
  customValidator: FieldValidators = {}
  /** From the same script, by the field whose change asks them. */
  sectionRules: ReadonlyMap<string, SectionRule> = new Map()

  constructor(private readonly services: Services) {}

  /** Takes the validators and section rules from a script: its text on the device, its address online. */
  async includeJs(script: string | undefined, isOfflineApp: boolean): Promise<void> {
    if (!script) return
    try {
      const text = isOfflineApp ? script : (await this.services.http.get<string>(script, { asText: true })).data
      await this.services.scripts.ready()
      const loaded = this.services.scripts.load(text, {
        namespaces: SCRIPT_NAMESPACES['fieldValidation.js'],
        file: FILE,
      })
      this.customValidator = this.validatorsIn(loaded)
      this.sectionRules = new Map(
        loaded.names(RULES).map(field => [field, patient => loaded.call([...RULES, field], [patient])]),
      )
      for (const path of [VALIDATORS, RULES])
        tellMisspelt(loaded, path.slice(0, -1), path.slice(-1), this.services.configFaults, FILE)
      for (const field of this.sectionRules.keys())
        this.expectAnswer(loaded, [...RULES, field], `AttributesConditions.rules.${field}`)
    } catch (failure) {
      // The desk goes on, but should know that nothing is checked.
      if (failure instanceof ScriptFailure) this.services.messagingService.showMessage('error', failure.message)
      else diagnosticLog('The field validators could not be installed', failure)
    }
  }

  includeCss(url: string): void {
    document.head.append(
      Object.assign(document.createElement('link'), { rel: 'stylesheet', type: 'text/css', href: url }),
    )
  }

  private validatorsIn(script: Script): FieldValidators {
    const validators: Record<string, FieldValidator> = {}
    for (const field of script.names(VALIDATORS))
      if (isFunction(script, [...VALIDATORS, field, 'method'])) {
        validators[field] = validatorOf(script, field)
        this.expectAnswer(script, [...VALIDATORS, field, 'method'], `customValidator.${field}`)
      } else this.services.configFaults.tell(`"${field}" has no function "method"`, `${FILE}: customValidator`)
    return validators
  }

  private expectAnswer(script: Script, path: readonly string[], key: string): void {
    if (script.isSilent(path)) this.services.configFaults.tell(NO_RETURN, `${FILE}: ${key}`)
  }
}

/** Only a function is there and yet gives no copy. */
const isFunction = (script: Script, path: readonly string[]) => script.has(path) && script.read(path) === undefined

function validatorOf(script: Script, field: string): FieldValidator {
  const path = [...VALIDATORS, field]
  return {
    method: (...values) => Boolean(script.call([...path, 'method'], values)),
    errorMessage: script.read<{ errorMessage?: string }>(path)?.errorMessage,
  }
}
