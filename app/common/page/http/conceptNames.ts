import type { Results } from '../../records/common'
import { type ConceptName, englishName } from '../../util/conceptNames'
import { recordNames } from '../../util/constants/constants'
import type { Naming } from './border'
import type { Http } from './http'

type Members = Record<string, unknown>

/** A concept with its names in all languages, and the concepts that it holds. */
export interface NamedConcept {
  readonly uuid: string
  readonly names?: readonly ConceptName[]
  readonly answers?: readonly NamedConcept[]
  readonly setMembers?: readonly NamedConcept[]
}

const isRecord = (value: unknown): value is Members => typeof value === 'object' && value !== null

/** With their fields these are nearly all that anybody records; of others the app itself knows some by name. */
const SOURCES = [
  'All Observation Templates',
  'Zanvik Diagnosis Status',
  recordNames.dispositionNoteConcept,
  recordNames.impressionConcept,
]

/** Members that hold a row of a table, by the names of the concepts at its head. */
const ROWS = ['columns', 'drugs']

const NAMES = 'uuid,names:(name,locale,conceptNameType)'
const withMembers = (levels: number): string =>
  `${NAMES},answers:(${NAMES})${levels ? `,setMembers:(${withMembers(levels - 1)})` : ''}`

interface Services {
  readonly constants: { readonly conceptSearchByFullNameUrl: string }
  readonly http: Pick<Http, 'get'>
}

/**
 * The server tells the names of concepts in the language of its user. Settings, scripts and this app know them by their
 * full English names. So a concept keeps that one as its name, and what it is called in the user's language stands
 * beside it as the short name, which is what people see.
 */
export class ConceptNames implements Naming {
  private readonly english = new Map<unknown, string>()
  /** By what they are called in the user's language. */
  private readonly told = new Map<string, string>()
  private learning: Promise<unknown> | undefined

  constructor(protected readonly services: Services) {}

  /** For a page whose language is another than English. Without an answer the names stay as they are told. */
  async ready(): Promise<this> {
    this.learning ??= Promise.all(SOURCES.map(async name => this.learn(await this.read(name))))
    await this.learning.catch(() => {
      this.learning = undefined
    })
    return this
  }

  /** The record has just been decoded, and is changed in place. */
  settle(record: Members): void {
    for (const row of ROWS) if (isRecord(record[row])) record[row] = this.byEnglishName(record[row])
    if (Array.isArray(record.names)) this.note(record as unknown as NamedConcept)
    if (!this.english.has(record.uuid)) return
    const { name } = record
    if (typeof name === 'string') {
      // A value with its details has the identifier of its group, but a name of its own.
      const english = this.told.get(name) ?? this.english.get(record.uuid)
      if (name !== english) Object.assign(record, { name: english, shortName: record.shortName || name })
    } else if (isRecord(name) && Array.isArray(record.names)) this.settleDefinition(record, name, record.names)
  }

  private settleDefinition(concept: Members, name: Members, names: readonly ConceptName[]): void {
    const english = this.english.get(concept.uuid)
    if (name.name === english) return
    const hasShort = names.some(({ locale, conceptNameType }) => conceptNameType === 'SHORT' && locale === name.locale)
    if (!hasShort) concept.names = [{ ...name, conceptNameType: 'SHORT' }, ...names]
    concept.name = { ...name, name: english }
  }

  /** The concept of this name with all that it holds. */
  protected async read(name: string): Promise<readonly NamedConcept[]> {
    const { constants, http } = this.services
    const options = { params: { name, v: `custom:(${withMembers(4)})` }, namesAsTold: true }
    return (await http.get<Results<NamedConcept>>(constants.conceptSearchByFullNameUrl, options)).data.results
  }

  private learn(concepts: readonly NamedConcept[] = []): void {
    for (const concept of concepts) {
      this.note(concept)
      this.learn(concept.answers)
      this.learn(concept.setMembers)
    }
  }

  private note({ uuid, names = [] }: NamedConcept): void {
    const english = englishName(names)
    if (!english || this.english.has(uuid)) return
    this.english.set(uuid, english)
    for (const { conceptNameType, name } of names)
      if (conceptNameType === 'FULLY_SPECIFIED') this.told.set(name, english)
  }

  private byEnglishName(row: Members): Members {
    return Object.fromEntries(Object.entries(row).map(([name, cell]) => [this.told.get(name) ?? name, cell]))
  }
}
