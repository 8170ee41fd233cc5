/*
 * Answers look-ups of concept names from the device's own store, in place of the base class's own
 * `read`; a name that the store lacks gives an empty list.
 */
import { ConceptNames, type NamedConcept } from '../../page/http/conceptNames'
import { type StoreChoice, storeOf } from './storeOf'

/** A device has the concepts of its forms itself. */
export class StoredConceptNames extends ConceptNames {
  constructor(private readonly device: ConstructorParameters<typeof ConceptNames>[0] & StoreChoice) {
    super(device)
  }

  protected override async read(name: string): Promise<readonly NamedConcept[]> {
    const stored = await storeOf(this.device).getConceptByName(name)
    return (stored?.data.results ?? []) as readonly NamedConcept[]
  }
}
