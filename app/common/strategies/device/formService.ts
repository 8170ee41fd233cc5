import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { FormDomainService } from '../domainServices'
import { formsToOffer } from '../formVersions'

/** The forms that synchronisation has brought. */
export class FormService implements FormDomainService {
  constructor(private readonly services: StoreChoice) {}

  async getFormList(encounterUuid?: string | null) {
    const store = storeOf(this.services)
    const [forms, stored] = await Promise.all([
      store.getAllForms(),
      encounterUuid ? store.getEncounterByEncounterUuid(encounterUuid) : undefined,
    ])
    return { data: formsToOffer(forms, stored?.encounter.observations ?? []) }
  }

  getFormDetail = async (formUuid: string) => ({ data: await storeOf(this.services).getFormByUuid(formUuid) })
  getAllForms = async () => ({ data: await storeOf(this.services).getAllForms() })
  getFormTranslations = async () => []
}
