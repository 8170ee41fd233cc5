/**
 * The tests run each measurement in miniature: for its own checks, in a few seconds. What it takes then says nothing.
 */
const isMiniature = process.env.MEASURE_IN_MINIATURE !== undefined

export const sized = <T>(full: T, miniature: T): T => (isMiniature ? miniature : full)
