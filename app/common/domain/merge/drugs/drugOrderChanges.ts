import type { DrugOrderName, DrugOrderRecord } from '../../../records/encounter'
import { DateUtil } from '../../../util/dates/dateUtil'
import { dateOf, overAfter } from '../../orders/drugs/drugTimes'

/** How a save names an order that had no identifier when its screen read it. */
const nameOf = ({ concept, drug, drugNonCoded, scheduledDate, localUuid }: DrugOrderRecord): DrugOrderName => ({
  concept,
  drug,
  drugNonCoded,
  scheduledDate,
  localUuid,
})

/** What a save carries to put `next` in the place of an order, whether or not the server has that one. */
export function replacementOf(loaded: DrugOrderRecord, next: DrugOrderRecord): DrugOrderRecord {
  const { uuid, action, previousOrderUuid } = loaded
  return uuid
    ? { ...next, action: 'REVISE', previousOrderUuid: uuid }
    : { ...next, action, previousOrderUuid, replaces: nameOf(loaded) }
}

/** What a save carries to end an order, whether or not the server has it. `details` are the dates and the reason. */
export function stopOf(loaded: DrugOrderRecord, details: DrugOrderRecord): DrugOrderRecord {
  const { uuid, localUuid: _, ...order } = loaded
  const named = uuid ? { previousOrderUuid: uuid } : { previousOrderUuid: changedBy(loaded), replaces: nameOf(loaded) }
  return { ...order, ...details, action: 'DISCONTINUE', ...named }
}

/** The name by which a device knows an order, whether or not the server has it yet. */
export const nameOnDevice = ({ localUuid, uuid }: DrugOrderRecord) => localUuid ?? uuid ?? undefined

export const isNamed = ({ localUuid, uuid }: DrugOrderRecord, name: string | null | undefined): boolean =>
  Boolean(name) && (localUuid === name || uuid === name)

export const isStop = ({ action }: DrugOrderRecord) => action === 'DISCONTINUE'

/** The order at the server that this one revises or stops. */
export const changedBy = ({ action, previousOrderUuid }: DrugOrderRecord): string | undefined =>
  (action !== 'NEW' && previousOrderUuid) || undefined

/** Whether an entry of a save says which order it takes the place of, or ends. */
export const namesItsOrder = (entry: DrugOrderRecord): boolean => Boolean(entry.replaces || changedBy(entry))

/**
 * A change as the server takes it: its order must have been given at least a second before. What was given later than now
 * tells that the server's clock is ahead.
 */
export function afterItsOrder(change: DrugOrderRecord, order: DrugOrderRecord | undefined): DrugOrderRecord {
  const [given, moment, start] = [order?.dateActivated, change.dateActivated, change.scheduledDate].map(dateOf)
  const first = given && overAfter(given)
  const isJustNow = first && Math.abs(Number(first) - Number(DateUtil.now())) <= 1000
  if (!first || !moment || isJustNow) return change
  const [isEarly, startsEarly] = [moment < first, start && start < first]
  // A save finds what it has changed by comparing, and this is not changed.
  if (!isEarly && !startsEarly) return change
  return { ...change, ...(isEarly && { dateActivated: first }), ...(startsEarly && { scheduledDate: first }) }
}
