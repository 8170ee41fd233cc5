import type { Results } from '../../records/common'
import type { EncounterTransaction } from '../../records/encounter'
import type { FormRecord } from '../../records/metadata'
import type { EncounterDomainService, FormDomainService } from '../domainServices'
import { formsToOffer } from '../formVersions'
import { RememberedAnswers } from '../rememberedAnswers'
import type { ServerServices } from './serverServices'

interface Services extends ServerServices {
  readonly encounterService: Pick<EncounterDomainService, 'findByEncounterUuid'>
}

type ListedForm = FormRecord & { readonly published?: boolean }

/** A published form never changes, so each is fetched once on a page. */
export class FormService implements FormDomainService {
  private readonly remembered: RememberedAnswers

  constructor(private readonly services: Services) {
    this.remembered = new RememberedAnswers(services)
  }

  async getFormList(encounterUuid?: string | null) {
    const [forms, found] = await Promise.all([
      this.getAllForms(),
      encounterUuid ? this.services.encounterService.findByEncounterUuid(encounterUuid) : undefined,
    ])
    const encounter = found?.data as EncounterTransaction | undefined
    return { data: formsToOffer(forms.data, encounter?.observations ?? []) }
  }

  getFormDetail(formUuid: string) {
    const params = { v: 'custom:(uuid,name,version,resources:(value))' }
    return this.remembered.get<FormRecord>(`${this.address}/${encodeURIComponent(formUuid)}`, { params })
  }

  async getAllForms() {
    const params = { v: 'custom:(uuid,name,version,published)' }
    const { data } = await this.remembered.get<Results<ListedForm>>(this.address, { params })
    return { data: data.results.filter(form => form.published !== false) }
  }

  getFormTranslations = async () => []

  private get address(): string {
    return `${this.services.constants.RESTWS_V1}/form`
  }
}
