/*
 * Keeps the links between people in memory, in one map under each relationship's identifier. Saves
 * write to that map or delete from it, and a lookup goes through all of it for a person on either
 * side.
 */
import { randomUUID } from 'node:crypto'
import { relationshipTypes } from '../registry'

interface Person {
  readonly uuid: string
  readonly display?: string
}

export interface Relationship {
  readonly uuid?: string
  readonly relationshipType: { readonly uuid: string }
  readonly personA?: Person
  readonly personB?: Person
  readonly endDate?: string | null
  readonly voided?: boolean
}

/** Who belongs to whom. */
export class Relationships {
  private readonly known = new Map<string, Relationship>()

  of(personUuid: string): Relationship[] {
    return [...this.known.values()].filter(
      ({ personA, personB }) => personA?.uuid === personUuid || personB?.uuid === personUuid,
    )
  }

  /** Takes in what was sent with a patient; a new relationship names the other person only. */
  keep(patient: Person, sent: readonly Relationship[]): void {
    for (const entry of sent) {
      const uuid = entry.uuid ?? randomUUID()
      const relationshipType =
        relationshipTypes.find(type => type.uuid === entry.relationshipType.uuid) ?? entry.relationshipType
      // A voided entry that brings no identifier deletes nothing, as the one just made for it is
      // in no map. The entry is spread after `personA`, so the patient takes that side only where
      // the entry doesn't fill it.
      if (entry.voided) this.known.delete(uuid)
      else this.known.set(uuid, { personA: patient, ...entry, uuid, relationshipType })
    }
  }
}
