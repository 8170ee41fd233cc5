import { failureStatus } from '../page/http/http'
import type { Envelope } from '../records/common'
import type { Constants } from '../util/constants/constants'

export type ConfigContent = Readonly<Record<string, unknown>>

/** Where the files come from: the device's store, or the server. */
export interface ConfigFileSource {
  loadConfig<T = unknown>(address: string, contextPath: string): Promise<Envelope<T>>
}

/** A configuration file of the product with the implementation's changes to it, where it asks for them. */
interface ConfigFile {
  readonly base: ConfigContent
  readonly custom: ConfigContent | null
}

interface Services {
  readonly constants: Pick<Constants, 'baseUrl' | 'customUrl'>
  readonly loadConfigService: ConfigFileSource
}

/** The device's store has no such file; a server answers 404. */
class MissingFile extends Error {
  override readonly name = 'MissingFile'
}

const isMissing = (failure: unknown) => failure instanceof MissingFile || failureStatus(failure) === 404

/** A file that is no JSON arrives as text; reading it once more tells what is wrong with it. */
function asRecord(content: unknown, path: string): ConfigContent {
  try {
    return typeof content === 'string' ? JSON.parse(content) : (content as ConfigContent)
  } catch (failure) {
    throw new SyntaxError(`${(failure as Error).message}, in ${path}`)
  }
}

export class ConfigFiles {
  constructor(private readonly services: Services) {}

  /** Fails when the file is missing. A change that cannot be read is left out. */
  private async read(path: string, contextPath: string): Promise<ConfigFile> {
    const { baseUrl, customUrl } = this.services.constants
    const base = await this.content(baseUrl, path, contextPath)
    const custom = base.shouldOverRideConfig ? await this.content(customUrl, path, contextPath).catch(() => null) : null
    return { base, custom }
  }

  /** Nothing when the file is missing. */
  async find(path: string, contextPath: string): Promise<ConfigFile | null> {
    try {
      return await this.read(path, contextPath)
    } catch (failure) {
      if (isMissing(failure)) return null
      throw failure
    }
  }

  private async content(root: string, path: string, contextPath: string): Promise<ConfigContent> {
    const { data } = await this.services.loadConfigService.loadConfig(root + path, contextPath)
    if (data === null || data === undefined) throw new MissingFile(`There is no ${path}`)
    return asRecord(data, path)
  }
}
