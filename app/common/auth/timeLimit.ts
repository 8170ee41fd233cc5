/**
 * Milliseconds that a login waits for the server. A weak network often neither answers nor fails, so every request
 * needs an end: an early one where the device can do without the answer.
 */
export const timeLimit = (canDoWithout: boolean): number => (canDoWithout ? 8000 : 45_000)
