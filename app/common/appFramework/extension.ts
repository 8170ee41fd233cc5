import { holdsPrivilege } from '../auth/privileges'
import type { Privilege } from '../records/user'

/** A link, section or setting that the configuration adds to one of the app's extension points. */
export interface Extension {
  readonly id?: string
  readonly extensionPointId?: string
  readonly type?: string
  readonly order?: number | string
  readonly requiredPrivilege?: string
  readonly description?: string
  readonly label?: string
  readonly translationKey?: string
  /** May hold places for values, such as "{{patientUuid}}". */
  readonly url?: string
  readonly icon?: string
  readonly shortcutKey?: string
  readonly target?: string
  readonly offline?: boolean
  readonly exclusiveOnlineModule?: boolean
  readonly exclusiveOfflineModule?: boolean
  readonly default?: boolean
  readonly extensionParams?: Readonly<Record<string, unknown>>
}

/** A place in the app that extensions are added to. */
export interface ExtensionPoint {
  readonly id?: string
  readonly description?: string
}

/** Adds the points that the list doesn't have yet. No screen depends on them, so a slip in a file closes none. */
export function addPoints(known: ExtensionPoint[], points?: readonly (ExtensionPoint | null)[]): void {
  for (const point of Array.isArray(points) ? points : [])
    if (point && !known.some(({ id }) => id === point.id)) known.push(point)
}

/** The points that the extensions of a file belong to. */
export const pointsIn = (file: object): ExtensionPoint[] =>
  extensionsIn(file).map(({ extensionPointId, description }) => ({ id: extensionPointId, description }))

/** The extensions of a file; its other members are settings of the file itself. */
export const extensionsIn = (file: object): Extension[] =>
  Object.values(file).filter(member => typeof member === 'object' && member !== null)

/** The addresses that an extension leads to: its own, and the one to which a step or a list hands on. */
export const targetsOf = ({ url, extensionParams }: Extension): readonly string[] =>
  [url, extensionParams?.forwardUrl].filter(address => typeof address === 'string')

export const isUsableWith = (privileges: readonly Privilege[], { requiredPrivilege }: Extension): boolean =>
  !requiredPrivilege || holdsPrivilege(privileges, requiredPrivilege)

/** Extensions without a number come last, in the order of their files. */
const place = ({ order }: Extension) => (Number.isNaN(Number(order)) ? Number.MAX_SAFE_INTEGER : Number(order))
const byOrder = (first: Extension, second: Extension) => place(first) - place(second)

/** What one extension point offers a user, in order. */
export function offeredTo(
  privileges: readonly Privilege[],
  extensions: readonly Extension[],
  extensionPointId: string,
  type: string,
): Extension[] {
  return extensions
    .filter(extension => extension.extensionPointId === extensionPointId && (type === 'all' || extension.type === type))
    .filter(extension => isUsableWith(privileges, extension))
    .sort(byOrder)
}
