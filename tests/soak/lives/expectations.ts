import { refusedDrugOrders } from '../../../app/common/domain/merge/drugs/drugEnds'
import { withPresentTimes } from '../../../app/common/domain/merge/drugs/presentTimes'
import { drugOrdersOf, isRunning } from '../../../app/common/domain/orders/drugs/savedOrders'
import type { EncounterTransaction } from '../../../app/common/records/encounter'
import { DateUtil, type DateValue } from '../../../app/common/util/dates/dateUtil'
import { clock } from '../../../sandbox/server/hospital/dates'
import { compare, type Finding } from '../comparison'
import { drugKey, type Fact, factsOfEncounter, standing } from '../facts'
import type { Change } from '../ledger'
import { aheadOf, isAhead } from './drugs'

/** The number of the change that stands, or nothing after something was taken back. */
type Outcome = number | undefined

interface Subject {
  /** More than one where several people have changed the same thing without having seen each other's change. */
  readonly outcomes: readonly Outcome[]
  readonly changedAt: number
  readonly by: unknown
  /** Somebody has taken it back, and nothing that was given since has reached the server. */
  readonly wasTakenBack: boolean
}

/**
 * What the patient is given now and later, whichever encounter says so, and what stands in each encounter. Where the
 * server's clock is ahead, a new dose waits for the end of what was stopped there, and the old one is taken until then.
 */
export function factsOfLife(patientUuid: string, stored: readonly EncounterTransaction[]): Fact[] {
  const encounters = withPresentTimes(stored)
  const orders = encounters.flatMap(encounter => {
    // The medication tab lists what the server refuses, until somebody has settled it.
    const refused = refusedDrugOrders(encounter, encounters)
    return drugOrdersOf({ ...encounter, drugOrders: encounter.drugOrders?.filter(order => !refused.includes(order)) })
  })
  const now = new Date(Math.max(Date.now(), Number(clock.now())))
  const drugOrders = standing(orders)
    .filter(order => isRunning(order, now))
    .map(order => (isAhead(order) ? { ...order, drugNonCoded: aheadOf(drugKey(order)) } : order))
  return [
    ...encounters.flatMap(each => factsOfEncounter({ ...each, patientUuid: each.encounterUuid, drugOrders: [] })),
    ...factsOfEncounter({ encounterUuid: '', patientUuid, drugOrders }),
  ]
}

/** The drugs of which the server refuses an order, as the medication tab says until somebody has settled it. */
export function refusedDrugs(stored: readonly EncounterTransaction[]): string[] {
  const encounters = withPresentTimes(stored)
  const refused = encounters.flatMap(encounter => refusedDrugOrders(encounter, encounters))
  return refused.map(order => (isAhead(order) ? aheadOf(drugKey(order)) : drugKey(order)))
}

/**
 * Whether the patient has taken a drug, or is to take it, by an order that has ended, at the time from which a consultation
 * would give it: one that was begun yesterday gives it since then. The doctor is told, and can choose another day.
 */
export function wasTakenSince(
  consultationDate: unknown,
  drug: string,
  encounters: readonly EncounterTransaction[],
): boolean {
  const [now, begun] = [DateUtil.now(), DateUtil.parse(consultationDate as DateValue)]
  const start = begun && !DateUtil.isSameDate(begun, now) ? begun : now
  const orders = encounters.flatMap(drugOrdersOf).filter(order => drugKey(order) === drug)
  const given = standing(orders).filter(order => isRunning(order, now))
  return orders.some(
    order =>
      order.action !== 'DISCONTINUE' &&
      !given.includes(order) &&
      !isAhead(order) &&
      Number(DateUtil.parse(order.effectiveStopDate as DateValue)) > Number(start),
  )
}

/** Remembers what each person was told, and who could know of it. */
export class Expectations {
  private readonly subjects = new Map<string, Subject>()
  /** What a colleague has done at the server, until the device has fetched it. */
  private readonly onlyAtServer = new Set<string>()
  private moment = 0

  /** A moment that lies after everything that has happened. */
  now(): number {
    return ++this.moment
  }

  /** Whether somebody else has changed it since the moment at which this person's screen was drawn. */
  isNewsFor(by: unknown, shownAt: number, subject: string): boolean {
    const known = this.subjects.get(subject)
    if (!known) return false
    return this.onlyAtServer.has(subject) || (known.by !== by && known.changedAt > shownAt) || known.outcomes.length > 1
  }

  saved(by: unknown, shownAt: number, changes: readonly Change[]): void {
    for (const { subject, change } of changes) {
      const others = this.isNewsFor(by, shownAt, subject) ? (this.subjects.get(subject)?.outcomes ?? []) : []
      this.note(subject, [change, ...others], by)
    }
  }

  /** `known` is what the server had. Whatever else the device has to say of it may still arrive. */
  changedAtServer(by: unknown, { subject, change }: Change, known: Outcome): void {
    const { outcomes = [] } = this.subjects.get(subject) ?? {}
    const others = outcomes.length > 1 || outcomes[0] !== known ? outcomes : []
    this.note(subject, [change, ...others], by)
    this.onlyAtServer.add(subject)
  }

  private note(subject: string, outcomes: readonly Outcome[], by: unknown): void {
    const wasTakenBack = outcomes[0] === undefined || Boolean(this.subjects.get(subject)?.wasTakenBack)
    this.subjects.set(subject, { outcomes, changedAt: this.now(), by, wasTakenBack })
  }

  /** Who has stopped a drug and given it anew has only stopped it, as long as the new order is refused. */
  refused(subject: string): void {
    const known = this.subjects.get(subject)
    if (known?.wasTakenBack) this.subjects.set(subject, { ...known, outcomes: [...known.outcomes, undefined] })
  }

  /** After a synchronisation without trouble the device has settled on one of the outcomes, unseen by open screens. */
  fetched(facts: readonly Fact[]): void {
    for (const [subject, known] of this.subjects) {
      const found = facts.find(fact => fact.subject === subject)?.change
      if (found !== undefined) this.subjects.set(subject, { ...known, wasTakenBack: false })
      const { outcomes } = known
      if (outcomes.length === 1 && !this.onlyAtServer.has(subject)) continue
      const settled = outcomes.includes(found) ? [found] : outcomes
      this.note(subject, settled, undefined)
    }
    this.onlyAtServer.clear()
  }

  check(facts: readonly Fact[], place: string): readonly Finding[] {
    const expected = [...this.subjects].flatMap(([subject, { outcomes }]) => {
      const found = facts.find(fact => fact.subject === subject)?.change
      const outcome = outcomes.includes(found) ? found : outcomes[0]
      return outcome === undefined ? [] : [[subject, outcome] as const]
    })
    const isWaited = ({ subject }: Fact) => !this.onlyAtServer.has(subject)
    const known = expected.filter(([subject]) => isWaited({ subject, change: 0 }))
    return compare(new Map(known), facts.filter(isWaited), place, new Map())
  }
}
