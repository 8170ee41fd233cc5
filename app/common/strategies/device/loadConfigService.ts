import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import { shareCall } from '../../util/calls/shareCall'
import type { ConfigFileSource } from '../domainServices'

/** Reads configuration files from the bundle that was downloaded for each page. */
export class LoadConfigService implements ConfigFileSource {
  readonly holdsMerged = true
  /** A page asks for several files of one bundle at once. */
  private readonly bundleOf = shareCall((contextPath: string) => storeOf(this.services).getConfig(contextPath))

  constructor(private readonly services: StoreChoice) {}

  /** Only the name of the file counts: a bundle holds no folders. */
  async loadConfig(url: string, contextPath: string) {
    const bundle = await this.bundleOf(contextPath)
    return { data: bundle ? bundle.value[url.slice(url.lastIndexOf('/') + 1)] : {} }
  }
}
