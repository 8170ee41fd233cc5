import type { Concept as ControlConcept } from '../../contracts'
import type { Draft, Location, NumericContext } from '../contracts'
import { numericContextOf, withoutAbsent } from './Concept'
import { DescriptorParser } from './DescriptorParser'
import type { IDGenerator } from './IDGenerator'
import { descriptorOf } from './registered'

/** The definition that a new control of this type, datatype or handler starts with. */
export function defaultsOf(key: string | null | undefined): Partial<Draft> {
  const descriptor = descriptorOf(key)
  return descriptor ? new DescriptorParser(descriptor).metadata() : {}
}

/** Builds the definition of a control for a concept, and for a set a container with one member in each row. */
export class Metadata {
  getMetadataForConcept(
    concept: ControlConcept,
    idGenerator: IDGenerator,
    type = 'obsGroupControl',
    childType = 'obsControl',
    location: Location = { row: 0, column: 0 },
    id?: string,
  ): Draft {
    const members = concept.set ? (concept.setMembers as readonly ControlConcept[]) : undefined
    // The grid of a group has one column, wherever the group stands.
    const controls = members?.map((member, row) =>
      this.getMetadataForConcept(member, idGenerator, member.set ? type : childType, undefined, { row, column: 0 }),
    )
    const defaults = defaultsOf(type)
    return withoutAbsent({
      type,
      ...defaults,
      id: id || String(idGenerator.getId()),
      concept,
      controls,
      label: { ...defaults.label, value: concept.name ?? '' },
      properties: { ...defaults.properties, location },
      ...(type === childType && numericContextOf(concept as NumericContext)),
    })
  }
}
