interface Numbered {
  readonly id?: string
  readonly controls?: readonly (Numbered | undefined)[]
}

/** An identifier that is no number can't come out of a generator either, and is passed over. */
const largestIn = (controls: Numbered['controls'] = []): number =>
  controls.reduce((largest, control) => {
    const id = Number(control?.id)
    return Math.max(largest, Number.isSafeInteger(id) ? id : 0, largestIn(control?.controls))
  }, 0)

/** Hands out the identifiers of one form's new controls, after the highest that it has at any depth. */
export class IDGenerator {
  private next: number

  constructor(controls: Numbered['controls'] = []) {
    this.next = largestIn(controls) + 1
  }

  getId(): number {
    return this.next++
  }
}
