export interface Clock {
  now(): Date
}

/** Milliseconds by which the server's clock is ahead of this machine's. */
let ahead = 0

/** The one source of the current time: `DateUtil` reads it, and it is every page's `clock`. Tests set it here. */
export const clock: Clock = { now: () => new Date(Date.now() + ahead) }

/** What an answer tells of the server's clock. Each is a moment in milliseconds. */
export interface DatedAnswer {
  /** What the server's clock showed, without the part of a second. */
  readonly dated: number
  /** What this machine's showed when the request left, and when the answer came. */
  readonly asked: number
  readonly answered: number
}

/**
 * By how much the server's clock is ahead. What is known changes no further than the answer asks for: a slow one says
 * little, and one that agrees changes nothing.
 */
export const serverAhead = ({ answered, asked, dated }: DatedAnswer, known = 0): number =>
  Math.min(Math.max(known, dated - answered), dated + 1000 - asked)

export function setByServer(answer: DatedAnswer): void {
  ahead = serverAhead(answer, ahead)
}
