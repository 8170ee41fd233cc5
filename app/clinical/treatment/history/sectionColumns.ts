import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { frequencyAndNeed } from '../../../common/domain/orders/drugs/lineTexts'
import { getOrderReasonConcept } from '../../../common/domain/orders/drugs/stopReason'
import type { HISTORY_COLUMNS } from '../../../common/domain/orders/drugs/treatmentConfig'
import { DateUtil } from '../../../common/util/dates/dateUtil'

type Cell = (line: Line) => string | null | undefined | false

const joined = (separator: string, ...parts: unknown[]) => parts.filter(Boolean).join(separator)

const stopReason: Cell = line =>
  line.isDiscontinuedOrStopped() &&
  getOrderReasonConcept(line) &&
  joined(' - ', getOrderReasonConcept(line), line.orderReasonText)

type Column = readonly [heading: string, cell: Cell]

export const COLUMNS: Readonly<Record<string, Column>> = {
  drugName: ['DRUG_DETAILS_DRUG_NAME', line => line.getDrugOrderName()],
  dosage: ['DRUG_DETAILS_DOSE_INFO', line => line.getDoseAndUnits()],
  route: ['DRUG_DETAILS_ROUTE', line => line.route],
  duration: ['DRUG_DETAILS_DURATION', line => line.getDurationAndDurationUnits()],
  frequency: ['DRUG_DETAILS_FREQUENCY', frequencyAndNeed],
  startDate: ['DRUG_DETAILS_START_DATE', line => DateUtil.formatDateWithoutTime(line.effectiveStartDate)],
  stopDate: [
    'DRUG_DETAILS_STOP_DATE',
    line => line.isDiscontinuedOrStopped() && DateUtil.formatDateWithoutTime(line.effectiveStopDate),
  ],
  stopReason: ['DRUG_DETAILS_ORDER_REASON_CODED', stopReason],
  instructions: ['DRUG_DETAILS_INSTRUCTIONS_TEXT', line => line.instructions],
  quantity: ['DRUG_DETAILS_QUANTITY_TEXT', line => line.getQuantityWithUnit()],
} satisfies Record<(typeof HISTORY_COLUMNS)[number], Column>

const MANDATORY = ['drugName', 'dosage', 'startDate']
const USUAL = ['frequency', 'route']

/** The configured columns, and after them those that no table goes without. */
export const columnsOf = (configured: readonly string[] = []): string[] =>
  [...new Set(configured.length ? [...configured, ...USUAL, ...MANDATORY] : [...MANDATORY, ...USUAL])].filter(
    name => name in COLUMNS,
  )
