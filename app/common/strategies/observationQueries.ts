import type { Envelope } from '../records/common'
import type { ObservationRecord } from '../records/encounter'
import type { DateValue } from '../util/dates/dateUtil'

export interface ObservationQuery {
  readonly patientUuid: string
  readonly conceptNames?: readonly string[] | null
  /** `latest` or `initial`. */
  readonly scope?: string | null
  /** How many of the latest visits are searched. */
  readonly numberOfVisits?: number | null
  readonly visitUuid?: string | null
  readonly obsIgnoreList?: readonly string[] | null
  readonly filterObsWithOrders?: boolean | null
  readonly patientProgramUuid?: string | null
}

export interface FlowSheetQuery {
  readonly patientUuid: string
  readonly conceptSet: string
  readonly groupByConcept?: string | null
  readonly orderByConcept?: string | null
  readonly conceptNames?: readonly string[] | null
  readonly numberOfVisits?: number | null
  readonly initialCount?: number | null
  readonly latestCount?: number | null
  /** An extension of the server that makes the sheet. */
  readonly name?: string | null
  readonly startDate?: DateValue
  readonly endDate?: DateValue
  /** The patient's enrolment in a program. */
  readonly enrollment?: string | null
}

/** What is asked for has names here. `fetch` and `getObsInFlowSheet` take the same in a fixed order. */
export abstract class ObservationQueries {
  abstract find(query: ObservationQuery): Promise<Envelope<readonly ObservationRecord[]>>
  abstract findFlowSheet(query: FlowSheetQuery): Promise<Envelope<object>>

  fetch(
    patientUuid: string,
    conceptNames?: ObservationQuery['conceptNames'],
    scope?: string | null,
    numberOfVisits?: number | null,
    visitUuid?: string | null,
    obsIgnoreList?: ObservationQuery['obsIgnoreList'],
    filterObsWithOrders?: boolean | null,
    patientProgramUuid?: string | null,
  ) {
    const range = { scope, numberOfVisits, visitUuid, patientProgramUuid }
    return this.find({ patientUuid, conceptNames, ...range, obsIgnoreList, filterObsWithOrders })
  }

  getObsInFlowSheet(
    patientUuid: string,
    conceptSet: string,
    groupByConcept?: string | null,
    orderByConcept?: string | null,
    conceptNames?: FlowSheetQuery['conceptNames'],
    numberOfVisits?: number | null,
    initialCount?: number | null,
    latestCount?: number | null,
    name?: string | null,
    startDate?: DateValue,
    endDate?: DateValue,
    enrollment?: string | null,
  ) {
    const groups = { conceptSet, groupByConcept, orderByConcept, conceptNames }
    const counts = { numberOfVisits, initialCount, latestCount }
    return this.findFlowSheet({ patientUuid, ...groups, ...counts, name, startDate, endDate, enrollment })
  }
}
