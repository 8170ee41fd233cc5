/** Milliseconds between two periodic synchronisations, unless the configuration says otherwise. */
export const DEFAULT_INTERVAL = 900_000
/** Below it a device would do nothing else. */
export const SHORTEST_INTERVAL = 1000
/** Beyond this a browser's timer runs without a pause. */
export const LONGEST_INTERVAL = 2 ** 31 - 1
