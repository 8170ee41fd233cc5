interface Stage {
  execute(): Promise<unknown>
  pause?(): void
}

/**
 * Runs its stages in order. A run that was paused, or whose stage failed, is taken up at that stage by the next one.
 */
export class MultiStageWorker {
  readonly stages: Stage[] = []
  paused = false
  currentlyExecutingStage: Stage | null = null

  addStage(stage: Stage): void {
    this.stages.push(stage)
  }

  /** Answers whether it came to the end. */
  async execute(): Promise<boolean> {
    this.paused = false
    const start = this.currentlyExecutingStage ? this.stages.indexOf(this.currentlyExecutingStage) : 0
    for (const stage of this.stages.slice(start)) {
      if (this.paused) return false
      this.currentlyExecutingStage = stage
      await stage.execute()
    }
    this.currentlyExecutingStage = null
    return true
  }

  pause(): void {
    this.paused = true
    this.currentlyExecutingStage?.pause?.()
  }
}
