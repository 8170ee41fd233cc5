import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { LocaleDomainService } from '../domainServices'

export class LocaleService implements LocaleDomainService {
  constructor(private readonly services: StoreChoice) {}

  allowedLocalesList = () => storeOf(this.services).getReferenceData<string>('LocaleList')
}
