/** Callbacks that run in the order in which their keys were first registered. */
export class Notifier {
  private readonly callbacks = new Map<string, () => void>()

  /** Takes the place of the callback that the key has had. */
  register(key: string, callback: () => void): void {
    this.callbacks.set(key, callback)
  }

  fire(): void {
    for (const callback of this.callbacks.values()) callback()
  }
}
