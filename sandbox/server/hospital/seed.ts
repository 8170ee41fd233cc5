/** Mixes a text into 32 bits. */
function mix(text: string): number {
  let bits = 2166136261
  for (let at = 0; at < text.length; at++) bits = Math.imul(bits ^ text.charCodeAt(at), 16777619)
  return bits >>> 0
}

/**
 * A row of numbers that depends on its seed alone, so each record can be made by itself, at the moment somebody asks
 * for it.
 */
export class Dice {
  private state: number

  constructor(kind: string, index: number | string) {
    this.state = mix(`${kind}/${index}`)
  }

  /** A whole number of 32 bits. */
  bits(): number {
    this.state = (this.state + 0x6d2b79f5) >>> 0
    let bits = Math.imul(this.state ^ (this.state >>> 15), this.state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return (bits ^ (bits >>> 14)) >>> 0
  }

  /** A whole number from the first to the last, both included. */
  number(first: number, last: number): number {
    return first + (this.bits() % (last - first + 1))
  }

  chance(share: number): boolean {
    return this.bits() / 2 ** 32 < share
  }

  pick<T>(items: readonly T[]): T {
    return items[this.bits() % items.length] as T
  }
}

/** The identifier of an invented record, the same at every start. */
export function uuidOf(kind: string, index: number | string): string {
  const dice = new Dice(kind, index)
  const digits = [1, 2, 3, 4].map(() => dice.bits().toString(16).padStart(8, '0')).join('')
  return [
    digits.slice(0, 8),
    digits.slice(8, 12),
    `4${digits.slice(13, 16)}`,
    `a${digits.slice(17, 20)}`,
    digits.slice(20),
  ].join('-')
}
