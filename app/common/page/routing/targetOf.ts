import type { StateRule, UIRouter } from '@uirouter/core'

type Parameters = Readonly<Record<string, unknown>>

interface Target {
  readonly state: string
  readonly parameters: Parameters
}

/** The state that a route opens, if there is one. */
export function targetOf({ urlService }: UIRouter, route: string): Target | undefined {
  const [path = '', query] = route.split(/\?(.*)/)
  const found = urlService.match({ path, search: Object.fromEntries(new URLSearchParams(query)), hash: '' })
  const state = (found?.rule as StateRule | undefined)?.state?.name
  return state ? { state, parameters: found.match } : undefined
}

/** Whether a target is this screen: a state that the named parameters tell from others of its kind. */
export function isScreen(
  target: Target | undefined,
  state: string | undefined,
  parameters: Parameters,
  names: readonly string[],
): boolean {
  const isSame = (name: string) => (target?.parameters[name] || null) === (parameters[name] || null)
  return target !== undefined && target.state === state && names.every(isSame)
}
