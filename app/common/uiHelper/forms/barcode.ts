/** Nobody types so many keys so quickly, in milliseconds between two. */
const SHORTEST = 5
const QUICK = 50

interface Key {
  readonly key: string
  readonly target: EventTarget | null
  readonly timeStamp: number
}

export interface Scan {
  readonly code: string
  /** What the field held until then. */
  readonly before: string | undefined
}

/** Tells a barcode scanner, which types the code and then Enter into one field, from a person at the keyboard. */
export class BarcodeWatch {
  private code = ''
  private before: string | undefined
  private field: EventTarget | null = null
  private lastAt = 0

  /** Takes every key that goes down, before it changes the field. Answers what was scanned with the Enter that ends it. */
  take({ key, target, timeStamp }: Key): Scan | undefined {
    const code = timeStamp - this.lastAt <= QUICK && target === this.field ? this.code : ''
    if (!code) this.before = (target as HTMLInputElement | null)?.value
    this.field = target
    this.lastAt = timeStamp
    // Shift and its like come between the letters.
    this.code = key.length === 1 ? code + key : code
    if (key !== 'Enter') return undefined
    this.code = ''
    return code.length >= SHORTEST && /\d/.test(code) ? { code, before: this.before } : undefined
  }
}
