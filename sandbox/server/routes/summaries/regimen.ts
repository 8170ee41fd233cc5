/*
 * Works out a table of a patient's drug doses over time. The days on which an order starts or
 * stops become the rows, the drugs become the columns, and doseOn fills each cell. Days are
 * compared as text, which works because dayOf puts the year first.
 */
import type { NamedRecord } from '../../../../app/common/records/common'
import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { serverDate } from '../../hospital/dates'
import type { Hospital } from '../../hospital/hospital'

/**
 * An order without an end gets '9999', which sorts after any day such as '2024-03-05', so it
 * counts as still running.
 */
const dayOf = (date: unknown) => (date ? serverDate(Number(date)).slice(0, 10) : '9999')
const conceptOf = ({ concept }: DrugOrderRecord) => concept as NamedRecord

/**
 * The stop day no longer belongs to the order. One from 2024-03-01 to 2024-03-05 shows its dose on
 * the 1st and "Stop" on the 5th, unless another order of the drug covers the 5th: then that dose
 * is shown. On other days the cell is empty.
 */
function doseOn(date: string, orders: readonly DrugOrderRecord[]) {
  const taken = orders.find(order => dayOf(order.effectiveStartDate) <= date && date < dayOf(order.effectiveStopDate))
  if (taken) return String(taken.dosingInstructions?.dose)
  return orders.some(({ effectiveStopDate }) => dayOf(effectiveStopDate) === date) ? 'Stop' : ''
}

/** A row for each day on which one of the drugs began or ended. */
export function regimen({ encounters }: Hospital, patientUuid: string, names: readonly string[]) {
  const orders = encounters
    .of(patientUuid)
    .flatMap(({ drugOrders = [] }) => drugOrders)
    .filter(order => !order.voided && order.action !== 'DISCONTINUE')
    .filter(order => !names.length || names.includes(String(conceptOf(order).name)))
  // The map leaves one column per drug name, in the order the names first occur.
  const headers = [...new Map(orders.map(order => [conceptOf(order).name, conceptOf(order)])).values()]
  const changes = orders.flatMap(({ effectiveStartDate, effectiveStopDate }) => [effectiveStartDate, effectiveStopDate])
  // Missing dates must go before dayOf runs, or an open order would add a row '9999'. The Set
  // merges changes that fall on the same day.
  const rows = [...new Set(changes.filter(Boolean).map(dayOf))].sort().map(date => ({
    date,
    drugs: Object.fromEntries(
      headers.map(({ name }) => [
        name,
        doseOn(
          date,
          orders.filter(order => conceptOf(order).name === name),
        ),
      ]),
    ),
  }))
  return { headers, rows }
}
