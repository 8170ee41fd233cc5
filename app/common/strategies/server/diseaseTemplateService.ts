/*
 * Posts the patient, the wanted templates and a span of dates, and maps what the server answers
 * for display. The two public methods differ in address and in shape: one takes a list of
 * templates and gives a list, the other takes one name and gives one template. Both go through the
 * same private post, which writes the dates in the server's format.
 */
import { DiseaseTemplateMapper, type ServerDiseaseTemplate } from '../../domain/diseaseTemplates/diseaseTemplateMapper'
import type { ConceptDisplays } from '../../domain/obs/observationMapper'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { DiseaseTemplateDomainService } from '../domainServices'
import { JSON_HEADERS, type ServerServices } from './serverServices'

interface Services extends ServerServices {
  readonly clinicalAppConfigService: { getAllConceptsConfig(): ConceptDisplays }
}

export class DiseaseTemplateService implements DiseaseTemplateDomainService {
  constructor(private readonly services: Services) {}

  async getLatestDiseaseTemplates(
    patientUuid: string,
    diseaseTemplates: readonly object[],
    startDate?: DateValue,
    endDate?: DateValue,
  ) {
    const url = this.services.constants.diseaseTemplateUrl
    // The answer is awaited before the mapper is first asked for, so the concept settings are read
    // as they stand by then.
    const { data } = await this.post<readonly ServerDiseaseTemplate[]>(url, patientUuid, diseaseTemplates, {
      startDate,
      endDate,
    })
    return data.map(template => this.mapper.map(template))
  }

  async getAllDiseaseTemplateObs(patientUuid: string, diseaseName: string, startDate?: DateValue, endDate?: DateValue) {
    const url = this.services.constants.AllDiseaseTemplateUrl
    // This address too takes a list, so the one name is wrapped as a list of one, while the answer
    // is a single template.
    const { data } = await this.post<ServerDiseaseTemplate>(url, patientUuid, [{ templateName: diseaseName }], {
      startDate,
      endDate,
    })
    return this.mapper.map(data)
  }

  /**
   * Made anew at each use, so that no settings are held from the time when the service was built.
   */
  private get mapper() {
    return new DiseaseTemplateMapper(this.services.clinicalAppConfigService.getAllConceptsConfig())
  }

  private post<T>(
    url: string,
    patientUuid: string,
    diseaseTemplateConfigList: readonly object[],
    dates: Readonly<Record<string, DateValue>>,
  ) {
    const { constants, http } = this.services
    // A date that is missing is passed on as it came, not formatted: with only a start, the pairs
    // are the formatted startDate and an undefined endDate, which JSON leaves out.
    const written = Object.entries(dates).map(([name, date]) => [
      name,
      date ? DateUtil.getDateTimeInSpecifiedFormat(date, constants.ServerDateTimeFormat) : date,
    ])
    // The dates are spread last and lie beside the other fields, so a name in them must not be
    // patientUuid or diseaseTemplateConfigList.
    const body = { patientUuid, diseaseTemplateConfigList, ...Object.fromEntries(written) }
    return http.post<T>(url, body, { headers: JSON_HEADERS })
  }
}
