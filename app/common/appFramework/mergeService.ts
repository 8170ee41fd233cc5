type Tree = Record<string, unknown>

/** A record or a list: both are walked by the names of their members. */
const isTree = (value: unknown): value is Tree => typeof value === 'object' && value !== null
const isMissing = (value: unknown) => value === null || value === undefined || Number.isNaN(value)

/** Copies `source` over `target`: records member by member, lists position by position. */
function overlay<T extends object>(target: T, source: object): T {
  for (const [name, value] of Object.entries(source)) {
    // A configured name must never reach the prototype that all objects share.
    if (value === undefined || name === '__proto__') continue
    const current = Object.hasOwn(target, name) ? Reflect.get(target, name) : undefined
    Reflect.set(target, name, isTree(value) ? overlay(treeFor(value, current), value) : value)
  }
  return target
}

/** What a record or list is copied into: the one that is there if it is of the same kind, else a new one. */
function treeFor(value: Tree, current: unknown): object {
  if (isTree(current) && Array.isArray(current) === Array.isArray(value)) return current
  return Array.isArray(value) ? [] : {}
}

/** What follows a removed member of a list moves up. */
function prune(tree: Tree): Tree {
  if (Array.isArray(tree)) tree.splice(0, Infinity, ...tree.filter(value => !isMissing(value)))
  for (const [name, value] of Object.entries(tree)) {
    if (isMissing(value)) delete tree[name]
    else if (isTree(value)) prune(value)
  }
  return tree
}

export class MergeService {
  /**
   * A new record: `custom` laid over `base`, without the members that are null or not a number. An override removes a
   * member by null.
   */
  merge<T extends object = Tree>(base?: object | null, custom?: object | null): T {
    return prune(overlay(overlay<Tree>({}, base ?? {}), custom ?? {})) as T
  }
}
