/** The time that this share of all times stays within. */
const within = (share: number) => (times: readonly number[]) =>
  [...times].sort((a, b) => a - b)[Math.floor(times.length * share)] ?? Number.NaN

export const median = within(0.5)
export const p95 = within(0.95)
export const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

const DECIMALS = { ms: 1, s: 2, x: 2, KB: 0, MB: 1 }

/** One line of a measurement: `name: value unit`. */
export function report(name: string, value: number, unit: keyof typeof DECIMALS): void {
  if (!(value >= 0)) throw new Error(`${name} was not measured`)
  console.log(`${name}: ${value.toFixed(DECIMALS[unit])} ${unit}`)
}
