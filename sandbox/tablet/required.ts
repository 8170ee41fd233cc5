/** The core fills in what the columns of a shell must be given. */
export function required(value: unknown): void {
  if (value === undefined || value === null) throw new Error('A column has no value')
}
