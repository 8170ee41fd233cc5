import type { ConfigFaults } from '../../page/configFaults'
import { placeIn } from '../../util/settingPlaces'
import { DEAF, isRecord, type Kind } from './kinds'

/** By the name of a file. An extension file has the same kind whatever its suffix. */
export type FileKinds = Readonly<Record<string, Kind | undefined>>

type Tree = Record<string, unknown>

const holderIn = (content: object, path: readonly string[]) =>
  path.reduce<Tree>((holder, name) => holder[name] as Tree, content as Tree)

/** What is wrong with a file's settings: all of it, only what they hold, or only what they lack. */
type Concern = 'all' | 'held' | 'lacking'

const isHeld = (content: object, path: readonly string[]) =>
  path.reduce<unknown>((holder, name) => (holder as Tree | null | undefined)?.[name], content) != null

/**
 * The content of a file without what can't be used, each slip being told. A part that makes no sense without a setting
 * stays, marked by `isFaulty`, for its screen to say so in its place.
 */
export function usable<T extends object>(
  content: T,
  kind: Kind | undefined,
  file: string,
  faults: ConfigFaults,
  concern: Concern = 'all',
): T {
  const slips: (readonly [path: readonly string[], part?: readonly string[]])[] = []
  const numbers: (readonly [meant: number, path: readonly string[]])[] = []
  const slip = (expected: string, path: readonly string[], part?: readonly string[]) => {
    if (concern !== 'all' && isHeld(content, path) !== (concern === 'held')) return
    slips.push([path, part])
    faults.tell(`${expected} is expected`, placeIn(file, path))
  }
  const unread = (reason: string, path: readonly string[]) => {
    if (concern !== 'lacking') faults.tell(reason, placeIn(file, path))
  }
  kind?.(content, { ...DEAF, slip, unread, number: (...found) => numbers.push(found) }, [])
  if (!slips.length && !numbers.length) return content
  const copy = structuredClone(content)
  for (const [meant, path] of numbers) holderIn(copy, path.slice(0, -1))[path.at(-1) ?? ''] = meant
  // From the last, because what is taken out of a list moves all that follows it.
  for (const [path, part] of slips.reverse()) {
    if (part) markFaulty(copy, part)
    else if (path.length) takeOut(holderIn(copy, path.slice(0, -1)), path.at(-1) ?? '')
  }
  return copy
}

/** What is no record at all leaves one in its place, so that its neighbours keep theirs. */
function markFaulty(content: object, part: readonly string[]): void {
  const holder = holderIn(content, part.slice(0, -1))
  const name = part.at(-1) ?? ''
  const held = holder[name]
  holder[name] = { ...(isRecord(held) && held), isFaulty: true }
}

function takeOut(holder: Tree | unknown[], name: string): void {
  if (Array.isArray(holder)) holder.splice(Number(name), 1)
  else delete holder[name]
}

export const kindOf = (kinds: FileKinds, path: string): Kind | undefined =>
  kinds[(path.split('/').at(-1) ?? '').replace(/^extension-.*/, 'extension.json')]
