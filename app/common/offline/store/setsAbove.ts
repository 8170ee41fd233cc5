import type { StoredConcept } from '../../records/metadata'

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
  /** The identifiers of the others, by name. */
  readonly uuids: Readonly<Record<string, string>>
}

export function withSets(
  names: readonly string[],
  find: (name: string) => Pick<StoredConcept, 'parents' | 'uuid'> | undefined,
): WithSets {
  const searched = new Set(names)
  const uuids = new Map<string, string>()
  // The sets that come in on the way are gone through as well.
  for (const name of searched) {
    if (name === ALL_TEMPLATES) continue
    const concept = find(name)
    if (concept) uuids.set(name, concept.uuid)
    for (const { conceptName } of concept?.parents?.parentConcepts ?? []) searched.add(conceptName)
  }
  const unknown = names.filter(name => name !== ALL_TEMPLATES && !uuids.has(name))
  return { searched: [...searched], unknown, uuids: Object.fromEntries(uuids) }
}
