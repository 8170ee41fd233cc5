import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

interface Report {
  readonly testResults: readonly {
    readonly message: string
    readonly assertionResults: readonly {
      readonly title: string
      readonly status: string
      readonly failureMessages: readonly string[]
    }[]
  }[]
}

export interface Played {
  readonly passed: number
  /** What happened in each life that went wrong. */
  readonly failures: readonly string[]
}

const ended = (command: readonly string[], env: NodeJS.ProcessEnv) =>
  new Promise(done => spawn(process.execPath, command, { env, stdio: 'ignore' }).once('close', done))

async function playLane(first: number, count: number, file: string): Promise<Played> {
  const command = [
    'node_modules/vitest/vitest.mjs',
    'run',
    'tests/soak/lives',
    '--reporter=json',
    `--outputFile=${file}`,
  ]
  await ended(command, { ...process.env, LIVES: String(count), FIRST_LIFE: String(first) })
  const { testResults } = JSON.parse(readFileSync(file, 'utf8')) as Report
  const lives = testResults.flatMap(({ assertionResults }) => assertionResults)
  const failures = lives.flatMap(({ title, failureMessages }) =>
    failureMessages.length ? [`${title}\n${failureMessages.join('\n')}`] : [],
  )
  return { passed: lives.filter(({ status }) => status === 'passed').length, failures }
}

/** Plays lives of consecutive seeds, in several processes side by side. */
export async function playLives(first: number, count: number, lanes: number): Promise<Played> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-lives-'))
  const share = Math.ceil(count / lanes)
  const starts = Array.from({ length: Math.ceil(count / share) }, (_, lane) => lane * share)
  const played = await Promise.all(
    starts.map(start => playLane(first + start, Math.min(share, count - start), join(folder, `${start}.json`))),
  )
  rmSync(folder, { recursive: true })
  return {
    passed: played.reduce((sum, { passed }) => sum + passed, 0),
    failures: played.flatMap(({ failures }) => failures),
  }
}
