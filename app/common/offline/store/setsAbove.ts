import type { ConceptParent } from '../../records/metadata'

/**
 * The set of all templates. No value is recorded under it and it stands in no other set, but it is the largest record of
 * a device: on a tablet reading it holds up the screen.
 */
export const ALL_TEMPLATES = 'All Observation Templates'

export interface WithSets {
  /** The names that were asked for, and those of all sets that hold them, on any level. */
  readonly searched: readonly string[]
  /** Those asked for that are not stored. */
  readonly unknown: readonly string[]
}

/** `parentsOf` answers nothing for a concept that is not stored. */
export function withSets(
  names: readonly string[],
  parentsOf: (name: string) => readonly ConceptParent[] | undefined,
): WithSets {
  const searched = new Set(names)
  const unknown = new Set<string>()
  // The sets that come in on the way are gone through as well.
  for (const name of searched) {
    if (name === ALL_TEMPLATES) continue
    const parents = parentsOf(name)
    if (!parents) unknown.add(name)
    for (const { conceptName } of parents ?? []) searched.add(conceptName)
  }
  return { searched: [...searched], unknown: names.filter(name => unknown.has(name)) }
}
