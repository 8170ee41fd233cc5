import type { ControlDefinition } from '../contracts'

const LIMITS = ['lowNormal', 'hiNormal', 'lowAbsolute', 'hiAbsolute'] as const

/** A limit as a number. Form builders hand on what was typed. */
export function limitOf(given: unknown): number | undefined {
  const limit = Number.parseFloat(String(given))
  return Number.isNaN(limit) ? undefined : limit
}

export const withLimits = <Control extends Partial<ControlDefinition>>(control: Control): Control =>
  LIMITS.some(name => typeof control[name] === 'string')
    ? { ...control, ...Object.fromEntries(LIMITS.map(name => [name, limitOf(control[name])])) }
    : control
