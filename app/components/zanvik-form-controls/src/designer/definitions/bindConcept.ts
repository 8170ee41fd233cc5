import type { Draft } from '../contracts'
import { asQuestion, Concept, numericContextOf, type ServerConcept, withoutAbsent } from './Concept'
import type { IDGenerator } from './IDGenerator'
import { Metadata } from './Metadata'
import { propertiesOf } from './registered'

const kindOf = ({ concept }: Pick<Draft, 'concept'>) => [concept?.datatype, concept?.conceptHandler ?? undefined]

/** What served one datatype harms the next: with `multiSelect` left on a number, nothing that is typed is saved. */
function withoutSettingsOfItsKind({ options: _, ...draft }: Draft): Draft {
  const namesOf = (key: string | undefined) => propertiesOf(key).map(({ name }) => name)
  const own = kindOf(draft).flatMap(namesOf)
  const kept = ([name]: [string, unknown]) => !own.includes(name) || namesOf(draft.type).includes(name)
  return { ...draft, properties: Object.fromEntries(Object.entries(draft.properties ?? {}).filter(kept)) }
}

/** An observation control keeps all but its concept, its caption, and its units and ranges. */
export function bindQuestion(metadata: Draft, serverConcept: ServerConcept): Draft {
  const concept = asQuestion(serverConcept)
  const isSameKind = kindOf(metadata).join().toLowerCase() === kindOf({ concept }).join().toLowerCase()
  return withoutAbsent({
    ...(isSameKind || !metadata.concept ? metadata : withoutSettingsOfItsKind(metadata)),
    concept,
    label: { type: 'label', value: serverConcept.name.name },
    ...numericContextOf(serverConcept),
  })
}

/** A group keeps its identifier and its place; its members are new controls. */
export function bindSet({ id, properties }: Draft, set: ServerConcept, idGenerator: IDGenerator): Draft {
  const concept = new Concept(set).getConcept()
  return new Metadata().getMetadataForConcept(
    concept,
    idGenerator,
    'obsGroupControl',
    'obsControl',
    properties?.location,
    id,
  )
}
