import { hasList } from '../../page/http/answers'
import type { Http } from '../../page/http/http'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Uses } from '../frame/services'

export interface PivotConfig {
  readonly label?: string
  /** What a date stands for: "visits" or "encounters". */
  readonly groupBy?: string
  readonly obsConcepts?: readonly string[]
  readonly drugConcepts?: readonly string[]
  readonly labConcepts?: readonly string[]
  readonly numberOfVisits?: number
  readonly initialCount?: number
  readonly latestCount?: number
}

export interface SummaryConcept {
  readonly fullName: string
  readonly name?: string
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
  readonly units?: string | null
}

/** By the full name of a concept. */
export type SummaryCells = Readonly<Record<string, { readonly value?: unknown; readonly abnormal?: boolean | null }>>

interface DiseaseSummary {
  readonly conceptDetails: readonly SummaryConcept[]
  /** By date. */
  readonly tabularData: Readonly<Record<string, SummaryCells>>
}

/** Only the server computes a disease summary. */
export class PivotTableService {
  constructor(private readonly services: Uses<'constants'> & { readonly http: Pick<Http, 'get'> }) {}

  getPivotTableFor(
    patientUuid: string,
    config: PivotConfig,
    visit?: string,
    startDate?: DateValue,
    endDate?: DateValue,
  ) {
    const { numberOfVisits, initialCount, latestCount, obsConcepts, drugConcepts, labConcepts, groupBy } = config
    const params = {
      ...{ patientUuid, visit, numberOfVisits, initialCount, latestCount },
      ...{ obsConcepts, drugConcepts, labConcepts, groupBy },
      startDate: DateUtil.parseLongDateToServerFormat(startDate),
      endDate: DateUtil.parseLongDateToServerFormat(endDate),
    }
    return this.services.http.get<DiseaseSummary>(this.services.constants.diseaseSummaryPivotUrl, {
      params,
      accepts: hasList('conceptDetails'),
    })
  }
}
