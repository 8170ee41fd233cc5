import type { FrequencyRange } from './treatmentConfig'

const TOKEN = /(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|\S/gi

/** Works out numbers joined by + - * / and brackets. The text comes from configuration, so it is never run. */
function calculate(text: string): number {
  const tokens = [...(text.match(TOKEN) ?? [])]
  const take = (...signs: string[]) => (signs.includes(tokens[0] ?? '') ? tokens.shift() : undefined)
  const factor = (): number => {
    const sign = take('+', '-')
    if (sign) return sign === '-' ? -factor() : factor()
    if (!take('(')) return Number(tokens.shift())
    const inner = sum()
    return take(')') ? inner : Number.NaN
  }
  const product = () => {
    let value = factor()
    for (let sign = take('*', '/'); sign; sign = take('*', '/'))
      value = sign === '*' ? value * factor() : value / factor()
    return value
  }
  const sum = () => {
    let value = product()
    for (let sign = take('+', '-'); sign; sign = take('+', '-')) value += sign === '+' ? product() : -product()
    return value
  }
  const value = sum()
  if (tokens.length || Number.isNaN(value)) throw new Error(`The frequency bound "${text}" is not a number`)
  return value
}

/** 0 means no bound. */
const boundOf = (bound: FrequencyRange['minFrequency']) =>
  (typeof bound === 'string' ? bound.trim() && calculate(bound) : bound) || 0

export function isFrequencyBound(value: unknown): value is number | string {
  if (typeof value !== 'string') return typeof value === 'number'
  try {
    return Number.isFinite(boundOf(value))
  } catch {
    return false
  }
}

/**
 * The lower bound is outside the range, the upper one inside. An unknown frequency lies only in a range without bounds.
 */
export function isInRange(perDay: number, { minFrequency, maxFrequency }: FrequencyRange): boolean {
  const [lower, upper] = [boundOf(minFrequency), boundOf(maxFrequency)]
  return (!lower || lower < perDay) && (!upper || perDay <= upper)
}
