/** Too long for a cell of a grid. */
export const isLong = (value: unknown): value is string => typeof value === 'string' && value.length > 13
