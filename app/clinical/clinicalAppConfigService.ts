import type { AppService } from '../common/appFramework/appService'
import type { ConceptDisplays } from '../common/domain/obs/observationMapper'

/** What the clinical pages are configured with. */
export class ClinicalAppConfigService {
  constructor(private readonly services: { readonly appService: Pick<AppService, 'getAppDescriptor'> }) {}

  getAllConceptsConfig(): ConceptDisplays {
    return this.services.appService.getAppDescriptor()?.getConfigValue<ConceptDisplays>('conceptSetUI') ?? {}
  }
}
