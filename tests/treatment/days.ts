import type { DrugOrderViewModel as Line } from '../../app/common/domain/orders/drugs/drugOrderViewModel'
import type { DrugOrderRecord } from '../../app/common/records/encounter'
import { DateUtil } from '../../app/common/util/dates/dateUtil'

export interface Taken {
  readonly dose: number
  readonly from: number
  readonly to: number
}

/** How much at a time, or on a day of which each part has its own dose. */
function doseOf(order: DrugOrderRecord | undefined): number {
  const { administrationInstructions: text, dose } = order?.dosingInstructions ?? {}
  // Other programs write plain sentences there.
  const {
    morningDose = 0,
    afternoonDose = 0,
    eveningDose = 0,
  } = String(text).startsWith('{') ? JSON.parse(String(text)) : {}
  return Number(dose) || morningDose + afternoonDose + eveningDose
}

/** What a screen tells of when its drugs are taken. */
export const takenByList = (lines: readonly Line[]): Taken[] =>
  lines.map(line => ({
    dose: doseOf(line.savedOrder),
    from: Number(line.effectiveStartDate),
    to: Number(line.effectiveStopDate),
  }))

/** The same as the server has it. */
export const takenAtServer = (orders: readonly DrugOrderRecord[]): Taken[] =>
  orders
    .filter(({ action, voided }) => action !== 'DISCONTINUE' && !voided)
    .map(order => ({
      dose: doseOf(order),
      from: Number(order.effectiveStartDate),
      to: Number(order.dateStopped ?? order.effectiveStopDate),
    }))

/** What is taken on each day, at the hour of `first`, as "3×1 10×2": so many days, and how much on each. */
export function dayByDay(orders: readonly Taken[], first: Date, days: number): string {
  const doses = Array.from({ length: days }, (_, day) => {
    const moment = Number(DateUtil.addDays(first, day))
    return orders.filter(({ from, to }) => from <= moment && moment <= to).reduce((sum, { dose }) => sum + dose, 0)
  })
  const runs: [number, number][] = []
  for (const dose of doses.slice(0, doses.findLastIndex(Boolean) + 1)) {
    const run = runs.at(-1)
    if (run?.[1] === dose) run[0] += 1
    else runs.push([1, dose])
  }
  return runs.map(run => run.join('×')).join(' ')
}
