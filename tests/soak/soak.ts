import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serveBuiltPage } from '../../sandbox/builtPage'
import type { Finding } from './comparison'
import { Round } from './round'

export interface RoundResult {
  readonly seed: number
  readonly findings: readonly Finding[]
  /** How much happened, by what. */
  readonly work: Readonly<Record<string, number>>
  /** Why the round could not be played to its end. */
  readonly failure?: unknown
}

/** Builds the device's page once. Each round has a hospital of its own behind it, under a host name of its own. */
export async function prepareSoak() {
  const rounds = new Map<string, Round>()
  const hospitals = {
    fetch: (request: Request, connection: unknown) =>
      rounds.get(new URL(request.url).origin)?.network.fetch(request, connection) ?? Response.error(),
  }
  const served = await serveBuiltPage('tests/soak/page', hospitals)

  async function play(seed: number): Promise<RoundResult> {
    const address = served.address.replace('localhost', `round-${seed}.localhost`)
    const profile = mkdtempSync(join(tmpdir(), 'zanvik-soak-'))
    const round = new Round(seed, address, profile)
    rounds.set(address, round)
    const failure = await round.play().catch((reason: unknown) => reason)
    rounds.delete(address)
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
    return { seed, findings: round.findings, work: round.work, failure }
  }
  return { play, close: served.close }
}
