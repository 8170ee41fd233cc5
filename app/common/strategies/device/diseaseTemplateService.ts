import type { DiseaseTemplateDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'

/** Disease templates are put together on the server only. */
export class DiseaseTemplateService implements DiseaseTemplateDomainService {
  getLatestDiseaseTemplates = emptyRecord
  getAllDiseaseTemplateObs = emptyRecord
}
