import { writtenValue } from '../../domain/obs/writtenValue'
import { Load } from '../../page/load/load'
import { compareValues } from '../../util/compareValues'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Details } from '../frame/ControlCard'
import { isLong } from '../frame/isLong'
import { conceptDisplays, enrolmentDates, type Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'
import type { PivotConfig, PivotTableService, SummaryCells, SummaryConcept } from './pivotTableService'

export interface PivotInputs {
  readonly patientUuid: string
  readonly config?: PivotConfig | null
  readonly displayName?: string
  readonly diseaseName?: string
  readonly visitUuid?: string
  readonly details?: Details
  readonly rotateInPrint?: boolean
}

export interface Summary {
  readonly concepts: readonly SummaryConcept[]
  /** The oldest first. */
  readonly dates: readonly (readonly [date: string, cells: SummaryCells])[]
}

export class PivotTableController {
  readonly summary = new Load(
    () => this.fetch(),
    ({ dates }) => !dates.length,
  )
  private readonly displays

  constructor(
    private readonly services: Uses<'appService' | 'navigation'> & { readonly pivotTableService: PivotTableService },
    readonly inputs: PivotInputs,
  ) {
    this.displays = conceptDisplays(services)
  }

  get concepts() {
    const { config } = this.inputs
    const named = [config?.obsConcepts, config?.labConcepts, config?.drugConcepts].flatMap(names => names ?? [])
    const isShown = (name: string) => this.summary.value?.concepts.some(({ fullName }) => sameName(fullName, name))
    return { settings: config, unanswered: () => named.filter(name => !isShown(name)) }
  }

  get groupBy(): string {
    return this.inputs.config?.groupBy || 'visits'
  }

  /** Paper has room for the whole of a long value, and no other way to show it. */
  getColumnValue(value: unknown, conceptName: string, whole = false): string {
    if (this.displays[conceptName]?.displayMonthAndYear)
      return DateUtil.getDateInMonthsAndYears(value as DateValue) ?? ''
    const concept = this.summary.value?.concepts.find(({ fullName }) => fullName === conceptName)
    return isLong(value) && !whole ? `${value.slice(0, 10)}...` : String(writtenValue({ value, concept }) ?? '')
  }

  private async fetch(): Promise<Summary> {
    const { patientUuid, config, visitUuid } = this.inputs
    const { startDate, endDate } = enrolmentDates(this.services) ?? {}
    const { data } = await this.services.pivotTableService.getPivotTableFor(
      patientUuid,
      config ?? {},
      visitUuid,
      startDate,
      endDate,
    )
    return {
      concepts: data.conceptDetails,
      dates: Object.entries(data.tabularData).sort(([a], [b]) => compareValues(a, b)),
    }
  }
}
