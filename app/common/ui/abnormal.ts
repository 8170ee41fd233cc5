const ABNORMAL = new Set(['ABNORMAL', 'HIGH', 'LOW', 'CRITICALLY_HIGH', 'CRITICALLY_LOW'])

/** Older servers keep the mark of a form, newer ones say themselves where a number lies. */
export const saysAbnormal = (interpretation: unknown): boolean => ABNORMAL.has(String(interpretation))
