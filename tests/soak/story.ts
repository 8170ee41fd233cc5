import { appendFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export const RESULTS = 'test-results/soak'

/**
 * What happens in a round, and when; it can be read while the round is played. Played again, the same seed may take
 * another turn.
 */
export class Story {
  private readonly path: string
  private patience: NodeJS.Timeout | undefined

  constructor(name: string) {
    this.path = join(RESULTS, `${name}.txt`)
    mkdirSync(RESULTS, { recursive: true })
    writeFileSync(this.path, '')
  }

  tell(event: string): void {
    appendFileSync(this.path, `${new Date().toISOString().slice(11, 23)} ${event}\n`)
    this.patience?.refresh()
  }

  /** Ends once nothing has happened for so many milliseconds. */
  silence(longest: number): Promise<void> {
    return new Promise(silent => {
      this.patience = setTimeout(silent, longest)
    })
  }

  /** Answers where a story can be read that is worth keeping. */
  end(isKept: boolean): string | undefined {
    clearTimeout(this.patience)
    if (isKept) return this.path
    rmSync(this.path, { force: true })
    return undefined
  }
}
