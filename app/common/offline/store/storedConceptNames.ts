import { ConceptNames, type NamedConcept } from '../../page/http/conceptNames'
import { type StoreChoice, storeOf } from './storeOf'

const CONCEPT = /"concept":\{[^{}]*?"uuid":"([^"]+)"/g

/** A device has the concepts of its forms itself, but not yet while it is set up: patients may come before them. */
export class StoredConceptNames extends ConceptNames {
  private readonly looked = new Map<string, Promise<void>>()
  private isSetUp = true

  constructor(private readonly device: ConstructorParameters<typeof ConceptNames>[0] & StoreChoice) {
    super(device)
  }

  /** What a device stores keeps its name, so all concepts in it have to be known, not only those of forms. */
  override async ready(answer: string): Promise<this> {
    await super.ready(answer)
    const uuids = new Set([...answer.matchAll(CONCEPT)].map(([, uuid = '']) => uuid))
    await Promise.all([...uuids].filter(uuid => !this.english.has(uuid)).map(uuid => this.lookFor(uuid)))
    return this
  }

  protected override async read(name: string): Promise<readonly NamedConcept[]> {
    const stored = await storeOf(this.device).getConceptByName(name)
    if (stored) return stored.data.results as readonly NamedConcept[]
    const found = await super.read(name)
    // Only sets have a record of their own.
    if (found.some(({ setMembers }) => setMembers?.length)) this.isSetUp = false
    return found
  }

  private lookFor(uuid: string): Promise<void> {
    const known = this.looked.get(uuid) ?? this.learnOf(uuid)
    this.looked.set(uuid, known)
    return known
  }

  private async learnOf(uuid: string): Promise<void> {
    const stored = await storeOf(this.device).getConcept(uuid)
    if (stored) this.learn(stored.data.results as readonly NamedConcept[])
    else if (!this.isSetUp) await this.ask(uuid)
  }
}
