/** For whatever leaves a consultation behind without a change of state, such as a logout or another location. */
export class ConsultationGuard {
  private ask: (() => Promise<boolean>) | undefined

  /** True once the consultation is saved or given up, and at once where none is open. */
  async mayLeave(): Promise<boolean> {
    return (await this.ask?.()) ?? true
  }

  /** Answers the function that ends it. */
  answerBy(ask: () => Promise<boolean>): () => void {
    this.ask = ask
    return () => {
      if (this.ask === ask) this.ask = undefined
    }
  }
}
