import type { Prescriber } from '../../../app/clinical/treatment/testTreatment'
import type { DrugOrderViewModel as Line } from '../../../app/common/domain/orders/drugs/drugOrderViewModel'
import type { DrugOrderRecord } from '../../../app/common/records/encounter'
import { DateUtil, type DateValue } from '../../../app/common/util/dates/dateUtil'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import { dayByDay, takenAtServer, takenByList } from '../../treatment/days'
import { changesIn, drugKey } from '../facts'
import type { Entered } from './workplace'

export const DRUGS = ['Ginger tea', 'Honey']
/** A life is over long before, whichever clock is asked. */
export const DAYS_GIVEN = 60

/** Whether an order follows another, and nobody takes anything by it yet. */
export function isAhead(order: object): boolean {
  const { effectiveStartDate: start } = order as { readonly effectiveStartDate?: DateValue }
  return Number(DateUtil.parse(start)) > Number(DateUtil.addDays(DateUtil.now(), DAYS_GIVEN / 2))
}

/** What is ahead of a drug is a subject of its own. */
export const aheadOf = (drug: string) => `${drug} ahead`

type Dose = number | undefined

const doseOf = (line: Line | undefined): Dose => changesIn(line?.savedOrder?.dosingInstructions?.dose)[0]

/** Gives a drug, or changes, refills or stops it, as the tab allows it, and tells what is taken now and later. */
export async function prescribe(prescriber: Prescriber, dice: Dice, change: number): Promise<readonly Entered[]> {
  const what = dice.pick(DRUGS)
  const { actions, entry, tab } = prescriber.board
  const lines = tab.saved.filter(line => line.getDisplayName()?.startsWith(what))
  const [taken, [refill, secondRefill]] = [lines.find(line => !isAhead(line)), lines.filter(isAhead)]
  const [dose, later] = [doseOf(taken), doseOf(refill)]
  const entered = (now: Dose, next: Dose): Entered[] => [
    { kind: 'drug', what, change: now },
    { kind: 'drug', what: aheadOf(what), change: next },
  ]
  if (lines.length === 0) {
    await prescriber.add(JSON.stringify(what), { dose: change, days: DAYS_GIVEN })
    return entered(change, undefined)
  }
  const revise = (line: Line, edit: () => void) => {
    actions.revise(line)
    edit()
    entry.add()
  }
  const steps: (() => readonly Entered[] | Promise<readonly Entered[]>)[] = []
  // A refill of an earlier consultation moves behind a revision only once it has been sent. If a colleague has refilled the
  // drug too, a new note puts one refill behind the other, and both stand.
  const canMove = lines.filter(isAhead).every(line => doseOf(line) === dose && !tab.waitsForPush(line))
  if (taken && actions.canRevise(taken) && canMove) {
    steps.push(() => {
      revise(taken, () => entry.form.setNumber('dose', change))
      return entered(change, undefined)
    })
    if (!secondRefill)
      steps.push(() => {
        revise(taken, () => entry.form.set('additionalInstructions', `Note of ${change}`))
        return entered(dose, later)
      })
  }
  if (taken && actions.canRefill(taken))
    steps.push(() => {
      actions.refill(taken)
      // What is to be stopped soon is given again from then on.
      return entered(dose, taken.dateStopped ? undefined : dose)
    })
  for (const line of [taken, refill])
    if (line && actions.canStop(line))
      steps.push(async () => {
        await actions.discontinue(line)
        return entered(line === taken ? undefined : dose, undefined)
      })
  return steps.length ? dice.pick(steps)() : []
}

/** The coming days as the tab tells them, and as the server has them. What waits to be settled stands in one of them. */
export function comingDays(prescriber: Prescriber, atServer: readonly DrugOrderRecord[]): readonly [string, string][] {
  const tomorrow = DateUtil.addDays(DateUtil.now(), 1)
  const { refusedStops, saved } = prescriber.board.tab
  return DRUGS.flatMap(name => {
    const isOfDrug = (line: Line) => Boolean(line.getDisplayName()?.startsWith(name))
    const lines = saved.filter(isOfDrug)
    if ([...lines, ...refusedStops.filter(isOfDrug)].some(({ savedOrder }) => savedOrder?.isRefused)) return []
    const orders = atServer.filter(order => drugKey(order) === name)
    const told = [takenByList(lines), takenAtServer(orders)].map(taken => dayByDay(taken, tomorrow, 4 * DAYS_GIVEN))
    return [told.map(days => `${name}: ${days || 'none'}`) as [string, string]]
  })
}
