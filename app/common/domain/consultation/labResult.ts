import type { EncounterTransaction, ObservationRecord } from '../../records/encounter'

const LAB_SAMPLES = 'Lab Samples'
const COMMENTS = 'COMMENTS'

type Limit = number | null | undefined

/** The result of a test, or a panel with the results of its tests. */
export class LabResult {
  constructor(
    readonly name: string | undefined,
    readonly value?: unknown,
    readonly alert?: unknown,
    readonly lowNormal?: Limit,
    readonly highNormal?: Limit,
    readonly unit?: string | null,
    readonly notes: readonly unknown[] = [],
    readonly members: readonly LabResult[] = [],
  ) {}

  isPanel(): boolean {
    return this.members.length > 0
  }

  hasNotes(): boolean {
    return this.notes.length > 0
  }

  isAbnormal(): boolean {
    return this.alert === 'A' || this.alert === 'B'
  }

  range(): string {
    const { lowNormal, highNormal } = this
    return typeof lowNormal === 'number' && typeof highNormal === 'number' ? `${lowNormal} - ${highNormal}` : ''
  }
}

const isComment = (observation?: ObservationRecord) => observation?.concept.name === COMMENTS

function resultOf({ comments, concept, groupMembers, value }: ObservationRecord): LabResult {
  const members = groupMembers ?? []
  const notes = members.filter(isComment).map(comment => comment.value)
  const results = isComment(members[0]) ? [] : members.map(resultOf)
  return new LabResult(concept.name, value, comments, null, null, null, notes, results)
}

export class LabResultsMapper {
  map({ observations }: Pick<EncounterTransaction, 'observations'>): LabResult[] {
    const samples = observations?.findLast(({ concept }) => concept?.name === LAB_SAMPLES)
    return (samples?.groupMembers ?? []).map(resultOf)
  }
}
