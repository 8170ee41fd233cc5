/** Nobody types so many keys so quickly, in milliseconds between two. */
const SHORTEST = 5
const QUICK = 50

type Key = Pick<KeyboardEvent, 'key' | 'target' | 'timeStamp'>

/** Tells a barcode scanner, which types the code and then Enter into one field, from a person at the keyboard. */
export class BarcodeWatch {
  private code = ''
  private field: EventTarget | null = null
  private lastAt = 0

  /** Takes every key that goes down. Answers the scanned code with the Enter that ends it. */
  take({ key, target, timeStamp }: Key): string | undefined {
    const code = timeStamp - this.lastAt <= QUICK && target === this.field ? this.code : ''
    this.field = target
    this.lastAt = timeStamp
    // Shift and its like come between the letters.
    this.code = key.length === 1 ? code + key : code
    if (key !== 'Enter') return undefined
    this.code = ''
    return code.length >= SHORTEST ? code : undefined
  }
}
