type Tree = Record<string, unknown>

const isTree = (value: unknown): value is Tree => typeof value === 'object' && value !== null
const isRecord = (value: unknown): value is Tree => isTree(value) && !Array.isArray(value)
/** A configured name must never reach the prototype that all objects share. */
const isUnsafe = (name: string) => name === '__proto__'

/** Copies `source` over `target`: records member by member, lists position by position. */
function overlay(target: Tree, source: Tree): Tree {
  for (const [name, value] of Object.entries(source)) {
    if (value === undefined || isUnsafe(name)) continue
    const current = Object.hasOwn(target, name) ? target[name] : undefined
    if (Array.isArray(value)) target[name] = overlay((Array.isArray(current) ? current : []) as unknown as Tree, value as unknown as Tree)
    else if (isTree(value)) target[name] = overlay(isRecord(current) ? current : {}, value)
    else target[name] = value
  }
  return target
}

const isMissing = (value: unknown) => value === null || value === undefined || Number.isNaN(value)

function prune(tree: Tree): Tree {
  for (const [name, value] of Object.entries(tree)) {
    if (isMissing(value)) delete tree[name]
    else if (isTree(value)) prune(value)
  }
  return tree
}

export class MergeService {
  /** A new record: `custom` laid over `base`, without the members that are null or not a number. An override removes a member by null. */
  merge<T extends object = Tree>(base?: object | null, custom?: object | null): T {
    const merged = [base, custom].reduce<Tree>((target, source) => (source ? overlay(target, source as Tree) : target), {})
    return prune(merged) as T
  }
}
