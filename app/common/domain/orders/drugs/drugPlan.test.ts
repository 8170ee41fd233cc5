import { beforeEach, describe, expect, it, vi } from 'vitest'
import { clock } from '../../../util/dates/clock'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { DrugPlan } from './drugPlan'
import { gatherTreatments, type Prescriptions, TabBucket } from './prescriptions'
import { aConfig, aLine, aSavedLine, march, PARACETAMOL } from './testLines'

const NOW = march(3, '12:00:00')
const setTime = (moment: Date) => void vi.spyOn(clock, 'now').mockImplementation(() => new Date(moment))
const from = (day: number, duration = 5) => aLine({ effectiveStartDate: march(day), duration })
const savedFrom = (effectiveStartDate: Date, effectiveStopDate: Date | null, uuid = 'saved') =>
  aSavedLine({ effectiveStartDate, effectiveStopDate, uuid })

function fitIn(line: Line, saved: readonly Line[], unsaved: readonly Line[] = []) {
  const plan = new DrugPlan(saved, [line, ...unsaved])
  plan.setEffectiveDates(line)
  return plan.getConflictingDrugOrder(line)
}

const refusedOf = (lines: readonly Line[], saved: readonly Line[]) => new DrugPlan(saved, lines).refused

beforeEach(() => setTime(NOW))

describe('a line that is added', () => {
  it('starts the second after a saved order that ends on its first day, sent or not', () => {
    for (const saved of [aSavedLine(), aSavedLine({ uuid: undefined, isNotSent: true })]) {
      const line = from(6)
      expect(fitIn(line, [saved])).toBeUndefined()
      expect(line).toMatchObject({ scheduledDate: march(6, '10:00:00'), effectiveStopDate: march(11) })
      expect(saved.effectiveStopDate).toEqual(march(6, '09:59:59'))
    }
  })

  it('ends the second before an order that starts on its last day', () => {
    const line = aLine()
    expect(fitIn(line, [savedFrom(march(8), march(12))])).toBeUndefined()
    expect(line).toMatchObject({ scheduledDate: null, autoExpireDate: march(7, '23:59:59') })
  })

  it('starts later today, when an order has ended, or at once after that moment', () => {
    const saved = [savedFrom(march(1), march(3, '12:30:00'))]
    const line = aLine()
    fitIn(line, saved)
    expect(line.scheduledDate).toEqual(march(3, '12:30:01'))
    setTime(march(3, '13:00:00'))
    const edited = line.cloneForEdit()
    expect(fitIn(edited, saved)).toBeUndefined()
    expect([line.scheduledDate, edited.scheduledDate]).toEqual([null, null])
  })

  it('is scheduled on any day but today, also on the day of a back-dated consultation', () => {
    const lines = [from(3), from(2), aLine({}, aConfig(), march(1))]
    for (const line of lines) fitIn(line, [])
    expect(lines.map(({ scheduledDate }) => scheduledDate)).toEqual([null, march(2), march(1)])
  })

  it.each([
    ['ends with the last second of its first day', march(1), march(6, '23:59:59'), true],
    ['has no end', march(9), null, true],
    ['has no end, and starts after it', march(12), null, false],
  ])('and an order that %s', (_, start, stop, conflicts) =>
    expect(Boolean(fitIn(from(6), [savedFrom(start, stop)]))).toBe(conflicts),
  )

  it.each([
    ['starts last', 2, 'late'],
    ['is taken first, when the others only refill it', 1, 'early'],
  ])('is told the conflict that %s', (_, dose, uuid) => {
    const late = savedFrom(march(9), march(20), 'late')
    late.uniformDosingType = { ...late.uniformDosingType, dose }
    expect(fitIn(from(6), [late, savedFrom(march(1), march(8), 'early')])?.uuid).toBe(uuid)
  })

  it('meets its drug under another name, but no other drug, unticked line or order that it revises', () => {
    const ors = { uuid: 'ors', name: 'ORS' }
    const saved = aSavedLine({ drug: ors })
    const unticked = aLine({ include: false })
    expect(fitIn(aLine({ drug: ors, drugNameDisplay: 'ORS' }), [saved])).toBe(saved)
    expect(fitIn(aLine(), [saved], [unticked, aLine({ mark: 'edited' })])).toBeUndefined()
    expect(fitIn(saved.revise(), [saved])).toBeUndefined()
  })
})

describe('the lines of a save', () => {
  it('may not overlap, nor revise one order twice', () => {
    const saved = aSavedLine()
    const [refill, again, revision] = [saved.refill(), saved.refill(), saved.revise()]
    const later = Object.assign(saved.revise(), { effectiveStartDate: march(20) })
    expect(refusedOf([refill, revision], [saved])).toEqual([])
    expect(refusedOf([refill, again, aLine({ drug: { ...PARACETAMOL, uuid: 'x', form: 'Syrup' } })], [])).toHaveLength(
      2,
    )
    expect(refusedOf([revision, later], [saved])).toHaveLength(2)
  })

  it('know the unsent order that they replace after a push has named it', () => {
    const replacement = aSavedLine({ uuid: undefined, isNotSent: true }).revise()
    expect(refusedOf([replacement], [aSavedLine()])).toEqual([])
    expect(refusedOf([replacement], [aSavedLine({ scheduledDate: march(4) })])).toEqual([replacement])
  })

  it('come from all tabs, and a course that another follows says where it ends', () => {
    const [first, second, ticked] = [
      from(3),
      from(8),
      aLine({ drug: { name: 'Zinc' }, orderSetUuid: 'set', include: true }),
    ]
    fitIn(second, [], [first])
    const [one, other] = [new TabBucket(), new TabBucket()]
    one.treatments.push(first)
    one.orderSetTreatments.push(ticked, aLine({ orderSetUuid: 'set' }))
    other.treatments.push(second)
    const consultation = {
      newlyAddedTabTreatments: { one, other },
      activeAndScheduledDrugOrders: [],
    } as object as Prescriptions
    gatherTreatments(consultation, [])
    expect(consultation.newlyAddedTreatments.map(({ key }) => key)).toEqual([first.key, second.key, ticked.key])
    expect([first.autoExpireDate, second.scheduledDate, second.autoExpireDate]).toEqual([
      march(7, '23:59:59'),
      march(8),
      null,
    ])
  })
})
