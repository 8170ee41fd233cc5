import type { ObservationRecord } from '../../records/encounter'
import { ConceptMapper, type ServerConcept } from '../conceptMapper'
import { answerText, type ConceptDisplay, type DisplayEntry, yesOrNo } from './observation'
import { writtenValue } from './writtenValue'

function memberText(member: ObservationRecord, booleanText: (value: unknown) => string): unknown {
  const { concept, isBoolean, type, value } = member
  if (isBoolean || type === 'Boolean' || concept?.dataType === 'Boolean') return booleanText(value)
  if (value === null || value === undefined) return ''
  const isUnmapped = typeof value === 'object' && 'name' in value && typeof value.name === 'object'
  return answerText(isUnmapped ? new ConceptMapper().map(value as ServerConcept) : writtenValue(member))
}

/** The texts of several observations on one line; those without a text are left out. */
export const gridText = (
  members: readonly ObservationRecord[] = [],
  booleanText = yesOrNo as (value: unknown) => string,
): string =>
  members
    .map(member => memberText(member, booleanText))
    .filter(text => text !== '')
    .join(', ')

/** A group that is shown as one line. */
export class GridObservation implements DisplayEntry {
  declare readonly concept: ObservationRecord['concept']
  declare readonly value?: unknown
  declare readonly groupMembers?: readonly ObservationRecord[]
  readonly type = 'grid'
  readonly [field: string]: unknown

  constructor(
    observation: ObservationRecord,
    readonly conceptConfig: ConceptDisplay,
  ) {
    Object.assign(this, observation, { type: 'grid', conceptConfig })
  }

  isFormElement(): boolean {
    return true
  }

  getDisplayValue(): unknown {
    return gridText(this.groupMembers) || writtenValue(this)
  }
}
