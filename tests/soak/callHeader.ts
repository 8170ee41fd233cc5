/**
 * The header by which the soak tells the calls of a page apart: a request that the browser repeats by itself has the
 * same value again.
 */
export const CALL = 'x-call'
