import type { EncounterConfig } from '../../../common/domain/encounterConfig'
import type { EncounterTransaction } from '../../../common/records/encounter'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'

interface AccessionNote {
  readonly accessionUuid: string
  readonly dateTime: DateValue
}

interface Accession {
  readonly accessionUuid: string
  accessionNotes?: readonly AccessionNote[]
}

const timeOf = ({ dateTime }: AccessionNote) => Number(DateUtil.parse(dateTime))

export class AccessionNotesMapper {
  constructor(private readonly encounterConfig: Pick<EncounterConfig, 'getValidationEncounterTypeUuid'>) {}

  /** Gives each accession of the list what the laboratory noted when it validated it, the newest first. */
  map<T extends Accession>(encounters: readonly EncounterTransaction[], accessions: T[]): T[] {
    const validation = this.encounterConfig.getValidationEncounterTypeUuid()
    const notes = encounters
      .filter(({ encounterTypeUuid }) => encounterTypeUuid === validation)
      .flatMap(({ accessionNotes }) => (accessionNotes ?? []) as readonly AccessionNote[])
    for (const accession of accessions) {
      const own = notes.filter(({ accessionUuid }) => accessionUuid === accession.accessionUuid)
      const all = [...(accession.accessionNotes ?? []), ...own]
      accession.accessionNotes = all.sort((one, other) => timeOf(one) - timeOf(other)).reverse()
    }
    return accessions
  }
}
