import { failureStatus, NO_ANSWER, type RequestOptions } from '../page/http/http'
import type { MessagingService } from '../page/messages/messages'
import type { Envelope } from '../records/common'
import { BrokenFile, recordIn } from '../util/brokenFile'
import { pause } from '../util/calls/pause'
import type { Constants } from '../util/constants/constants'

export type ConfigContent = Readonly<Record<string, unknown>>

/** Where the files come from: the device's store, or the server. */
export interface ConfigFileSource {
  /** It holds each file once, with the changes in it: the file is the override of itself. */
  readonly holdsMerged?: boolean
  loadConfig<T = unknown>(address: string, contextPath: string, options?: RequestOptions): Promise<Envelope<T>>
}

/** A configuration file of the product with the implementation's changes to it, where it asks for them. */
export interface ConfigFile {
  readonly base: ConfigContent
  readonly custom: ConfigContent | null
}

interface Services {
  readonly constants: Pick<Constants, 'baseUrl' | 'customUrl'>
  readonly loadConfigService: ConfigFileSource
  readonly messagingService: Pick<MessagingService, 'showMessage'>
}

/** The device's store has no such file; a server answers 404. */
class MissingFile extends Error {
  override readonly name = 'MissingFile'
}

/** Milliseconds that a file may take which the page has read before: a weak network often neither answers nor refuses. */
const PATIENCE = 3000

const isMissing = (failure: unknown) => failure instanceof MissingFile || failureStatus(failure) === 404

export class ConfigFiles {
  private readonly lastRead = new Map<string, ConfigFile | null>()

  constructor(
    private readonly services: Services,
    private readonly options: RequestOptions = {},
  ) {}

  /** Fails when the file is missing. */
  private async read(path: string, contextPath: string): Promise<ConfigFile> {
    const { constants, loadConfigService } = this.services
    const base = await this.content(constants.baseUrl + path, path, contextPath)
    if (!base.shouldOverRideConfig) return { base, custom: null }
    return { base, custom: loadConfigService.holdsMerged ? base : await this.changes(path, contextPath) }
  }

  /**
   * Changes that cannot be read are left out. Of a broken file the person is told: the page follows other rules. Without
   * an answer nobody knows what these are, and a page that opened would go on without them for a day.
   */
  private async changes(path: string, contextPath: string): Promise<ConfigContent | null> {
    const { constants, messagingService } = this.services
    try {
      return await this.content(constants.customUrl + path, `the override of ${path}`, contextPath)
    } catch (failure) {
      if (failureStatus(failure) === NO_ANSWER) throw failure
      if (failure instanceof BrokenFile) messagingService.showMessage('error', String(failure))
      return null
    }
  }

  /** Nothing when the file is missing. Without an answer in time it is as the page has last read it. */
  async find(path: string, contextPath: string): Promise<ConfigFile | null> {
    const isKnown = this.lastRead.has(path)
    const asked = this.readIfThere(path, contextPath)
    return isKnown ? Promise.race([asked, pause(PATIENCE).then(() => this.lastRead.get(path) ?? null)]) : asked
  }

  private async readIfThere(path: string, contextPath: string): Promise<ConfigFile | null> {
    const file = await this.read(path, contextPath).catch(failure => {
      if (isMissing(failure)) return null
      throw failure
    })
    this.lastRead.set(path, file)
    return file
  }

  private async content(address: string, file: string, contextPath: string): Promise<ConfigContent> {
    const { data } = await this.services.loadConfigService.loadConfig(address, contextPath, this.options)
    if (data === null || data === undefined) throw new MissingFile(`There is no ${file}`)
    return recordIn(data, file)
  }
}
