import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { ConfigFileSource } from '../domainServices'

/** Reads configuration files from the bundle that was downloaded for each page. */
export class LoadConfigService implements ConfigFileSource {
  constructor(private readonly services: StoreChoice) {}

  /** Only the name of the file counts: a bundle holds no folders. */
  async loadConfig(url: string, contextPath: string) {
    const bundle = await storeOf(this.services).getConfig(contextPath)
    return { data: bundle ? bundle.value[url.slice(url.lastIndexOf('/') + 1)] : {} }
  }
}
