interface Work {
  execute(): Promise<unknown>
  pause(): void
}

interface JobSettings {
  readonly worker: Work
  /** Milliseconds before each run. */
  readonly interval: number
  /** Milliseconds before the first run, where that is not a whole interval. */
  readonly firstAfter?: number
  /** How often it runs; 0 means until it is stopped. */
  readonly count: number
}

export class ScheduledJob {
  private timer: ReturnType<typeof setInterval> | undefined
  private runs = 0

  constructor(private readonly settings: JobSettings) {}

  get isRunning(): boolean {
    return this.timer !== undefined
  }

  start(): void {
    this.tickEvery(this.settings.firstAfter ?? this.settings.interval)
  }

  /** A run that is under way goes on to its end. */
  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
  }

  pause(): void {
    this.settings.worker.pause()
    this.stop()
  }

  private tickEvery(milliseconds: number): void {
    this.stop()
    this.timer = setInterval(() => this.tick(), milliseconds)
  }

  private tick(): void {
    const { count, interval, worker } = this.settings
    if (++this.runs === count) this.stop()
    else if (this.runs === 1) this.tickEvery(interval)
    void worker.execute()
  }
}

/** Makes jobs that aren't started yet. */
export const scheduledJob = () => ({ create: (settings: JobSettings) => new ScheduledJob(settings) })
