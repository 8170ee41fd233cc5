import type { AppService } from '../../appFramework/appService'
import type { ConceptSetUi } from './conceptSetUi'

/** Hands out the settings of fields, as the page's configuration has them. */
export class ConceptSetUiConfigService {
  /** By the page's descriptor, which would join the hospital's files anew at each call. */
  private readonly configs = new WeakMap<object, ConceptSetUi>()

  constructor(private readonly services: { readonly appService: Pick<AppService, 'getAppDescriptor'> }) {}

  getConfig(): ConceptSetUi {
    const descriptor = this.services.appService.getAppDescriptor()
    if (!descriptor) return {}
    const config = this.configs.get(descriptor) ?? descriptor.getConfigValue<ConceptSetUi>('conceptSetUI') ?? {}
    this.configs.set(descriptor, config)
    return config
  }
}
