import { type DatedAnswer, serverAhead } from '../../util/dates/clock'

const CLOCKS = 'clocksApart'

/** What a network may correct a device's clock by, in milliseconds. */
export const CLOCK_TOLERANCE = 5 * 60_000

/** What the two clocks showed at one moment, in milliseconds. */
interface ClocksApart {
  readonly own: number
  readonly server: number
}

/** The server refuses what is dated after its own time, or before the patient's visit. */
export function compareClocks(entries: { setItem(key: string, value: unknown): void }, answer: DatedAnswer): void {
  const { answered } = answer
  const ahead = serverAhead(answer)
  const apart: ClocksApart = { own: answered, server: answered + ahead }
  entries.setItem(CLOCKS, Math.abs(ahead) > CLOCK_TOLERANCE ? apart : null)
}

/** Null when the clocks agreed as the device last synchronised with its server. */
export const readClocksApart = (entries: { getItem<T>(key: string): T | null }): ClocksApart | null =>
  entries.getItem<ClocksApart>(CLOCKS)
