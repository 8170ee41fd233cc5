import type { LocalStore } from '../../offline/store/localStore'
import type { ConceptRecord } from '../../records/metadata'
import { groupBy } from '../../util/groupBy'

const TEMPLATES = 'All Observation Templates'

type Concepts = Pick<LocalStore, 'getConceptByName'>

const namesIn = ({ name, setMembers = [] }: ConceptRecord): string[] => [name.name, ...setMembers.flatMap(namesIn)]

/** The store knows concepts by their exact names. Of others, by what is asked, those that differ only in capitals. */
export async function otherSpellings(store: Concepts, names: readonly string[]): Promise<ReadonlyMap<string, string>> {
  if (names.length === 0) return new Map()
  // With their fields these are nearly all that a device has, and its largest record.
  const templates = (await store.getConceptByName(TEMPLATES))?.data.results ?? []
  const known = groupBy(templates.flatMap(namesIn), name => name.toLowerCase())
  const others = new Map<string, string>()
  for (const name of names) {
    // A set can name members that the store has yet to get.
    const [first = name] = known.get(name.toLowerCase()) ?? []
    if (first !== name) others.set(name, first)
  }
  return others
}

export async function storedConcept(store: Concepts, name: string) {
  const own = await store.getConceptByName(name)
  const other = own ? undefined : (await otherSpellings(store, [name])).get(name)
  return other ? store.getConceptByName(other) : own
}
