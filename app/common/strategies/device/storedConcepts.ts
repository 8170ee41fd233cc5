import type { LocalStore } from '../../offline/store/localStore'
import type { ConceptRecord } from '../../records/metadata'

const TEMPLATES = 'All Observation Templates'

type Concepts = Pick<LocalStore, 'getConceptByName'>

const namesIn = ({ name, setMembers = [] }: ConceptRecord): string[] => [name.name, ...setMembers.flatMap(namesIn)]

/** The store knows concepts by their exact names. Of others, by what is asked, those that differ only in capitals. */
export async function otherSpellings(store: Concepts, names: readonly string[]): Promise<ReadonlyMap<string, string>> {
  if (names.length === 0) return new Map()
  // With their fields these are nearly all that a device has, and its largest record.
  const templates = (await store.getConceptByName(TEMPLATES))?.data.results ?? []
  const known = new Map(templates.flatMap(namesIn).map(name => [name.toLowerCase(), name]))
  return new Map(names.flatMap(name => [[name, known.get(name.toLowerCase())] as const]).filter(isFound))
}

const isFound = (entry: readonly [string, string | undefined]): entry is [string, string] => entry[1] !== undefined

export async function storedConcept(store: Concepts, name: string) {
  const own = await store.getConceptByName(name)
  const other = own ? undefined : (await otherSpellings(store, [name])).get(name)
  return other ? store.getConceptByName(other) : own
}
