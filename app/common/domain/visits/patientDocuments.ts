import type { ObservationRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import { type Concept, ConceptMapper } from '../conceptMapper'
import { ObservationMapper, type ServerObservation } from '../observationMapper'
import { ProviderMapper } from '../providerMapper'

/** An encounter in which files were stored: each observation is one kind of document, each member one file. */
export interface DocumentEncounter {
  readonly obs?: readonly ServerObservation[] | null
  readonly provider?: Parameters<ProviderMapper['map']>[0]
  readonly visit?: {
    readonly uuid: string
    readonly startDatetime?: string
    readonly stopDatetime?: string | null
  } | null
}

export interface PatientDocument {
  readonly id: number
  readonly concept: Concept
  /** Its `value` is the path of the stored file. */
  readonly imageObservation: ObservationRecord
  readonly visitUuid?: string
  readonly provider?: ReturnType<ProviderMapper['map']>
  readonly visitStartDate?: string
  readonly visitStopDate?: string | null
}

export interface DocumentGroup {
  readonly conceptName: string | undefined
  readonly records: readonly PatientDocument[]
}

const timeOf = ({ imageObservation }: PatientDocument) =>
  Number(DateUtil.parse(imageObservation.observationDateTime as string))
const oldestFirst = (one: PatientDocument, other: PatientDocument) => timeOf(one) - timeOf(other) || one.id - other.id

function documentsOf({ obs, provider, visit }: DocumentEncounter): PatientDocument[] {
  return (obs ?? []).flatMap(group =>
    (group.groupMembers ?? []).map(member => ({
      id: member.id as number,
      concept: new ConceptMapper().map(group.concept),
      imageObservation: new ObservationMapper().map(member),
      visitUuid: visit?.uuid,
      provider: new ProviderMapper().map(provider) ?? undefined,
      visitStartDate: visit?.startDatetime,
      visitStopDate: visit?.stopDatetime,
    })),
  )
}

export class PatientFileObservationsMapper {
  /** One record for each file, the oldest first. */
  map(encounters: readonly DocumentEncounter[]): PatientDocument[] {
    return encounters.flatMap(documentsOf).sort(oldestFirst)
  }
}

export class RecordsMapper {
  /** Sorts the given list, the newest first, and groups it by kind of document. */
  map(records: PatientDocument[]): DocumentGroup[] {
    records.sort((one, other) => oldestFirst(other, one))
    return [...groupBy(records, ({ concept }) => concept?.name)].map(([conceptName, ofKind]) => ({
      conceptName,
      records: ofKind,
    }))
  }
}
