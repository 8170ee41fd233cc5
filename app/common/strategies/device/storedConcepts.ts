import type { LocalStore } from '../../offline/store/localStore'
import { ALL_TEMPLATES } from '../../offline/store/setsAbove'
import type { ConceptRecord } from '../../records/metadata'
import { groupBy } from '../../util/groupBy'

type Concepts = Pick<LocalStore, 'getConceptByName'>

/** Where a concept stands in a template. */
interface Place {
  readonly concept: ConceptRecord
  /** The names of the sets above it. */
  readonly sets: readonly string[]
}

const placesIn = (concept: ConceptRecord, sets: readonly string[] = []): Place[] => [
  { concept, sets },
  ...(concept.setMembers ?? []).flatMap(member => placesIn(member, [...sets, concept.name.name])),
]

type Places = ReadonlyMap<string, readonly Place[]>

async function readPlaces(store: Concepts): Promise<Places> {
  // With their fields these are nearly all that a device has, and its largest record.
  const templates = (await store.getConceptByName(ALL_TEMPLATES))?.data.results ?? []
  return groupBy(
    templates.flatMap(template => placesIn(template)),
    ({ concept }) => concept.name.name.toLowerCase(),
  )
}

const KEPT_MS = 5000
const lately = new WeakMap<Concepts, Promise<Places>>()

/** One look serves all sections of a dashboard, and all their names. */
function placesByName(store: Concepts): Promise<Places> {
  const known = lately.get(store)
  if (known) return known
  const read = readPlaces(store)
  const forget = () => lately.delete(store)
  lately.set(store, read)
  read.then(() => setTimeout(forget, KEPT_MS), forget)
  return read
}

/**
 * The store knows concepts by their exact names, and of a set's members only the first level. Of others this finds, by
 * what is asked and in any capitals, where the templates have them.
 */
export async function placesInTemplates(
  store: Concepts,
  names: readonly string[],
): Promise<ReadonlyMap<string, Place>> {
  if (names.length === 0) return new Map()
  const known = await placesByName(store)
  return new Map(
    names.flatMap(name => {
      const places = known.get(name.toLowerCase())
      return places?.[0] ? [[name, { ...places[0], sets: places.flatMap(({ sets }) => sets) }]] : []
    }),
  )
}

export async function storedConcept(store: Concepts, name: string) {
  const own = await store.getConceptByName(name)
  if (own) return own
  const concept = (await placesInTemplates(store, [name])).get(name)?.concept
  if (!concept) return undefined
  const { datatype } = concept as { readonly datatype?: { readonly name?: string } }
  // A set's copy of another set may lack members. That of a question is whole.
  const isQuestion = Boolean(datatype?.name) && datatype?.name !== 'N/A'
  return (
    (await store.getConceptByName(concept.name.name)) ?? (isQuestion ? { data: { results: [concept] } } : undefined)
  )
}
