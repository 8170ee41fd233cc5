import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export const RESULTS = 'test-results/soak'

/** What happened in a round, and when. Played again, the same seed may take another turn. */
export class Story {
  private readonly events: string[] = []
  private patience: NodeJS.Timeout | undefined

  tell(event: string): void {
    this.events.push(`${new Date().toISOString().slice(11, 23)} ${event}`)
    this.patience?.refresh()
  }

  /** Ends once nothing has happened for so many milliseconds. */
  silence(longest: number): Promise<void> {
    return new Promise(silent => {
      this.patience = setTimeout(silent, longest)
    })
  }

  end(): void {
    clearTimeout(this.patience)
  }

  /** Answers where it can be read. */
  write(name: string): string {
    const path = join(RESULTS, `${name}.txt`)
    mkdirSync(RESULTS, { recursive: true })
    writeFileSync(path, `${this.events.join('\n')}\n`)
    return path
  }
}
