/** How many rows a search answers at most while somebody types. */
export const mostFound = { diagnoses: 20, records: 50 } as const
