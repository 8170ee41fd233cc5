import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { Browser, WITHOUT_SCREENS } from './browser'
import type { Finding } from './comparison'
import { aHospital, letTimePass } from './hospital'
import { Round } from './round'
import { Story } from './story'
import { PACKAGED } from './tablet'
import type { Way } from './way'

/** In milliseconds: each single step and call of a round has a shorter limit, but not all that it waits for. */
const LONGEST_SILENCE = 420_000

export interface RoundResult {
  readonly seed: number
  readonly seconds: number
  readonly findings: readonly Finding[]
  /** What its server did differently from others. */
  readonly habits: readonly string[]
  /** How much happened, by what. */
  readonly work: Readonly<Record<string, number>>
  /** Why the round could not be played to its end. */
  readonly failure?: unknown
  /** Where a round that didn't pass tells what happened. */
  readonly story?: string
}

interface Behind {
  fetch(request: Request, connection: object): Response | Promise<Response>
}

/**
 * Builds the page without screens once. Each round has a hospital of its own, known by the name of its browser: the
 * address is the same for all, or they couldn't begin with copies of one device.
 */
export async function prepareSoak(way: Way, longestSilence = LONGEST_SILENCE) {
  if (!way.keepsOwnTime) letTimePass()
  const hospitals = new Map<string | null, Behind>()
  const fetch = (request: Request, connection: unknown) =>
    hospitals.get(request.headers.get('User-Agent'))?.fetch(request, connection as object) ?? Response.error()
  const path = way.isTablet ? PACKAGED : ''
  const served = await serveBuiltPage('tests/soak/page', { fetch }, path + WITHOUT_SCREENS)
  const address = served.address + path
  const first = newProfile()

  async function setUp(): Promise<void> {
    if (!way.setUp || way.isTablet) return
    hospitals.set('set-up', aHospital(way).app)
    const browser = new Browser(first, address, 'set-up', false)
    await way.setUp(browser).finally(() => browser.close())
  }

  async function play(seed: number): Promise<RoundResult> {
    const [name, profile] = [`round-${seed}`, newProfile()]
    cpSync(first, profile, { recursive: true })
    const start = performance.now()
    let browser: Browser | undefined
    const startBrowser = () => (browser = new Browser(profile, address, name, way.isTablet))
    const story = new Story(name)
    const round = new Round(seed, way, story, startBrowser)
    hospitals.set(name, round.network)
    const standstill = story
      .silence(longestSilence)
      .then(() => browser?.giveUp() ?? new Error('No browser was started'))
    const failure = await Promise.race([round.play().catch((reason: unknown) => reason), standstill])
    hospitals.delete(name)
    remove(profile)
    const { findings } = round.ledger
    const hasFailed = findings.length > 0 || Boolean(failure)
    const seconds = Math.round((performance.now() - start) / 1000)
    return { seed, seconds, findings, habits: round.habits, work: round.work, failure, story: story.end(hasFailed) }
  }

  const close = () => served.close().finally(() => remove(first))
  await setUp().catch(failure => close().then(() => Promise.reject(failure)))
  return { play, close }
}

const newProfile = () => mkdtempSync(join(tmpdir(), 'zanvik-soak-'))
const remove = (profile: string) => rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
