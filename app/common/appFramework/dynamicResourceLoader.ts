import type { Http } from '../page/http/http'
import type { Script } from '../page/scripts/script'
import type { Scripts } from '../page/scripts/scripts'
import { diagnosticLog } from '../util/diagnosticLog'

const TABLE = ['Zanvik', 'Registration', 'customValidator']

/** A check that the implementation adds to a field of the patient form. */
export interface FieldValidator {
  /** Whether the value is in order. */
  method(fieldName: string, value: unknown, attributeDetails?: unknown): boolean
  /** Key of the text to show when it is not. */
  readonly errorMessage?: string
}

/** Adds what the implementation supplies to a running page. */
export class DynamicResourceLoader {
  /**
   * By person attribute, or by the path of a field, such as "age.days". Empty without a script, or with one that fails.
   */
  customValidator: Readonly<Record<string, FieldValidator>> = {}

  constructor(private readonly services: { readonly http: Pick<Http, 'get'>; readonly scripts: Scripts }) {}

  /** Takes the validators from a script: its text on the device, its address online. */
  async includeJs(script: string | undefined, isOfflineApp: boolean): Promise<void> {
    if (!script) return
    try {
      const text = isOfflineApp ? script : (await this.services.http.get<string>(script, { asText: true })).data
      await this.services.scripts.ready()
      const loaded = this.services.scripts.load(text, { namespaces: ['Zanvik.Registration'] })
      this.customValidator = Object.fromEntries(loaded.names(TABLE).map(field => [field, validatorOf(loaded, field)]))
    } catch (failure) {
      diagnosticLog('The field validators could not be installed', failure)
    }
  }

  includeCss(url: string): void {
    document.head.append(
      Object.assign(document.createElement('link'), { rel: 'stylesheet', type: 'text/css', href: url }),
    )
  }
}

function validatorOf(script: Script, field: string): FieldValidator {
  const path = [...TABLE, field]
  return {
    method: (...values) => Boolean(script.call([...path, 'method'], values)),
    errorMessage: script.read<{ errorMessage?: string }>(path)?.errorMessage,
  }
}
