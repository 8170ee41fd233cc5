import { holdsValue } from '../../domain/merge/observations/observationContent'
import { type ObservationSource, recordOf } from '../../domain/observationFilter'
import type { ObservationRecord } from '../../records/encounter'
import { savedNumber } from '../tree/values'

/** The settings of an observation template, from its extension. Hosts read further ones. */
export interface SectionOptions {
  readonly conceptName?: string
  /** The lines of a function of `context` that says whether the template is on offer. */
  readonly showIf?: readonly string[]
  readonly default?: boolean
  readonly required?: boolean
  readonly [option: string]: unknown
}

export type SectionExtension = { readonly extensionParams?: object | null } | null | undefined

export type SectionUser = { isFavouriteObsTemplate(conceptName: string): boolean } | null | undefined

export const optionsOf = (extension: SectionExtension) => (extension?.extensionParams ?? {}) as SectionOptions

/** A device keeps what was voided; the server never answers it. */
export const isStanding = (observation: ObservationSource) => !(observation as ObservationRecord).voided

function isFilled({ voided, groupMembers, value }: ObservationRecord): boolean {
  if (voided) return false
  return groupMembers?.length ? groupMembers.some(isFilled) : holdsValue(value)
}

export const holdValues = (observations: readonly ObservationSource[]) => observations.map(recordOf).some(isFilled)

/**
 * Data-defined forms hold a number as it was typed, and have their own name for its datatype. Who reads the record before
 * the server has answered, on a board or a device, needs both as the server has them.
 */
export function asRecorded(entered: ObservationRecord): ObservationRecord {
  const concept = { dataType: entered.concept.datatype, ...entered.concept }
  const value = savedNumber(entered.value, concept.dataType)
  return { ...entered, concept, value, groupMembers: entered.groupMembers?.map(asRecorded) }
}
