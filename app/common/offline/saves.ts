/**
 * The lock that every save holds from its reading of a record to its writing, so that nothing else is laid over it or
 * lost between.
 */
export const SAVES = 'Zanvik saves'
