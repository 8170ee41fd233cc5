import type { LocalStore } from '../../offline/store/localStore'
import type { ConceptRecord } from '../../records/metadata'

const TEMPLATES = 'All Observation Templates'

const namesIn = ({ name, setMembers = [] }: ConceptRecord): string[] => [name.name, ...setMembers.flatMap(namesIn)]

/** The store knows concepts by their exact names. One with other capitals is found among the templates and their fields. */
export async function storedName(store: Pick<LocalStore, 'getConceptByName'>, name: string): Promise<string> {
  if (await store.getConceptByName(name)) return name
  const templates = (await store.getConceptByName(TEMPLATES))?.data.results ?? []
  const wanted = name.toLowerCase()
  return templates.flatMap(namesIn).find(known => known.toLowerCase() === wanted) ?? name
}
