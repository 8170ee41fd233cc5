import { describe, expect, it, vi } from 'vitest'
import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { anEncounter } from '../../../records/testRecords'
import { clock } from '../../../util/dates/clock'
import { DateUtil } from '../../../util/dates/dateUtil'
import { mergeSavedEncounter } from '../../encounterMerge'
import { withStop } from '../../orders/drugs/administration'
import { drugOrdersOf } from '../../orders/drugs/savedOrders'
import type { SaveRefusal } from '../saveRefusal'
import { refusedDrugOrders, withoutIdleDrugEnds } from './drugEnds'
import { nameOnDevice, replacementOf, stopOf } from './drugOrderChanges'
import { standingIn } from './drugOrderMerge'
import { isGivenMeanwhile } from './givenMeanwhile'
import { withPresentTimes } from './presentTimes'

/**
 * What becomes of a save of drug orders, by what this device knows then. Since its screen was drawn, somebody may have
 * changed the drug, and that may have been sent or not: another window and a colleague may have worked on this very
 * device. An outcome is the dose that the patient takes then: `yours` is that of the save, `none` means that the drug
 * is not taken. Or the save is refused and keeps its entries: as `overtaken`, because the screen has not shown what
 * others did, or for an `overlap`, because the drug would be taken twice.
 */
const RULES = `
since then               | others have | you prescribe it | you revise it | you stop it
-------------------------|-------------|------------------|---------------|------------
The patient doesn't take the drug yet.
nobody                   | done nothing| yours            |               |
another window           | given it    | yours            |               |
another window, sent     | given it    | yours            |               |
a colleague, by mistake  | given it    | yours            |               |
your other device        | given it    | overlap          |               |
a colleague, not sent    | given it    | overlap          |               |
a colleague              | given it    | overlap          |               |
a colleague              | given as you| overlap          |               |
The patient takes it since another encounter.
nobody                   | done nothing| overlap          | yours         | none
a colleague, by mistake  | revised it  | overlap          | yours         | none
a colleague, by mistake  | stopped it  | overlap          | yours         | none
another window           | revised it  | yours            | yours         | none
another window, sent     | revised it  | yours            | yours         | none
your other device        | revised it  | overlap          | overtaken     | overtaken
a colleague, not sent    | revised it  | overlap          | overtaken     | overtaken
a colleague              | revised it  | overlap          | overtaken     | overtaken
another window           | stopped it  | yours            | overtaken     | none
another window, sent     | stopped it  | yours            | overtaken     | none
your other device        | stopped it  | yours            | overtaken     | none
a colleague, not sent    | stopped it  | yours            | overtaken     | none
a colleague              | stopped it  | yours            | overtaken     | none
The patient takes it since this encounter.
nobody                   | done nothing| yours            | yours         | none
another window           | revised it  | yours            | yours         | none
another window, sent     | revised it  | yours            | yours         | none
your other device        | revised it  | overlap          | overtaken     | overtaken
a colleague, not sent    | revised it  | overlap          | overtaken     | overtaken
a colleague              | revised it  | overlap          | overtaken     | overtaken
another window           | stopped it  | yours            | overtaken     | none
another window, sent     | stopped it  | yours            | overtaken     | none
your other device        | stopped it  | yours            | overtaken     | none
a colleague, not sent    | stopped it  | yours            | overtaken     | none
a colleague              | stopped it  | yours            | overtaken     | none
`

/**
 * What becomes of drug orders that are saved but not sent, when somebody else changes the drug at the server first. They
 * are `sent`, or `left out`, because they have nothing left to say. Or each `waits`, marked as refused by the server, until
 * somebody has settled it.
 * Before it sends an order of an earlier day, the device asks the server who has done what. A change of such a day is sent also
 * when the drug has run out since.
 */
const RULES_OF_SENDING = `
before yours is sent     | others have | you prescribed it| you revised it| you stopped it
-------------------------|-------------|------------------|---------------|------------
nobody                   | done nothing| sent             | sent          | sent
nobody                   | let it end  | sent             | sent          | left out
your other device        | given it    | waits            |               |
a colleague              | given it    | waits            |               |
your other device        | revised it  |                  | waits         | waits
a colleague              | revised it  |                  | waits         | waits
your other device        | stopped it  |                  | waits         | left out
a colleague              | stopped it  |                  | waits         | left out
a colleague              | given anew  |                  | waits         | waits
a colleague              | deleted it  |                  | waits         | left out
`

type Encounters = readonly EncounterTransaction[]
const NOW = DateUtil.now()
const [FIRST, THEIRS, YOURS] = [1, 5, 2]

const tea = (dose: number): DrugOrderRecord => ({
  drugNonCoded: 'Tea',
  dosingInstructions: { dose, doseUnits: 'mg' },
  duration: 5,
  durationUnits: 'Day(s)',
})
const stop = (order: DrugOrderRecord, onScreen: Encounters = []) => ({
  ...stopOf(order, { dateActivated: NOW, scheduledDate: NOW, dateStopped: NOW }),
  shown: onScreen.flatMap(drugOrdersOf).map(nameOnDevice),
})
const others: Record<string, (shown: DrugOrderRecord) => DrugOrderRecord> = {
  'given it': () => tea(THEIRS),
  'given as you': () => tea(YOURS),
  'revised it': shown => replacementOf(shown, tea(THEIRS)),
  'stopped it': stop,
}
const yours = [() => tea(YOURS), (shown: DrugOrderRecord) => replacementOf(shown, tea(YOURS)), stop]

const inEncounter = (encounterUuid: string, order: DrugOrderRecord) =>
  anEncounter({ encounterUuid, encounterDateTime: NOW, drugOrders: [order] })

function save(encounters: Encounters, saved: EncounterTransaction): Encounters {
  const stored = encounters.find(({ encounterUuid }) => encounterUuid === saved.encounterUuid)
  return [...encounters.filter(each => each !== stored), mergeSavedEncounter(stored, saved, encounters)]
}

let ordersMade = 0

/** As the server has them. Only the device on which an order was made has a name for it. */
function sent(encounters: Encounters, { fromHere = true } = {}): Encounters {
  const orders = encounters.map(each =>
    drugOrdersOf(each).map(({ isNotSent, localUuid, uuid, ...order }) => ({
      ...order,
      uuid: uuid ?? `order-${++ordersMade}`,
      localUuid: fromHere ? localUuid : undefined,
    })),
  )
  const ended = orders.flat().map(({ previousOrderUuid, voided }) => !voided && previousOrderUuid)
  return encounters.map((each, at) => ({
    ...each,
    drugOrders: orders[at]?.map(order => (ended.includes(order.uuid) ? { ...order, dateStopped: NOW } : order)),
  }))
}

const changes: Record<string, (known: Encounters, order: DrugOrderRecord) => Encounters> = {
  'another window': (known, order) => save(known, inEncounter('yours', order)),
  'another window, sent': (known, order) => sent(save(known, inEncounter('yours', order))),
  'your other device': (known, order) => sent(save(known, inEncounter('yours', order)), { fromHere: false }),
  'a colleague, not sent': (known, order) => save(known, inEncounter('theirs', order)),
  'a colleague': (known, order) => sent(save(known, inEncounter('theirs', order))),
  // The colleague has deleted it since.
  'a colleague, by mistake': (known, order) => sent([...known, inEncounter('theirs', { ...order, voided: true })]),
}

function taken(encounters: Encounters): string {
  const orders = encounters.flatMap(drugOrdersOf).filter(({ voided }) => !voided)
  const ended = orders.flatMap(({ previousOrderUuid }) => previousOrderUuid ?? [])
  const doses = orders
    .filter(({ action, dateStopped, uuid }) => action !== 'DISCONTINUE' && !dateStopped && !ended.includes(uuid ?? ''))
    .map(({ dosingInstructions }) => (dosingInstructions?.dose === YOURS ? 'yours' : 'theirs'))
  return doses.join(' and ') || 'none'
}

const REASONS = { orderHasEnded: 'overtaken', overlappingDrugOrders: 'overlap', anotherPatient: 'another patient' }

function outcomeOf(before: Encounters, who: string, did: string, act: (shown: DrugOrderRecord) => DrugOrderRecord) {
  const [shown = {}] = before.flatMap(drugOrdersOf)
  const known = changes[who]?.(before, others[did]?.(shown) ?? {}) ?? before
  try {
    return taken(save(known, inEncounter('yours', act(shown))))
  } catch (refusal) {
    return REASONS[(refusal as SaveRefusal).reason]
  }
}

const TAKEN_SINCE: Encounters[] = [
  [],
  sent([inEncounter('earlier', tea(FIRST))]),
  sent(save([], inEncounter('yours', tea(FIRST)))),
]
const cellsOf = (rows: string) =>
  rows
    .trim()
    .split('\n')
    .map(row => row.split('|').map(cell => cell.trim()))
const [, ...parts] = RULES.split(/^The patient .*$/m)
const headings = RULES.match(/^The patient .*$/gm) ?? []

describe.each(headings.map((heading, at) => ({ heading, at })))('$heading', ({ at }) => {
  it.each(cellsOf(parts[at] ?? ''))('Since then, %s has %s', (who, did, ...outcomes) => {
    const expected = outcomes.filter(Boolean)
    const acts = yours.slice(0, expected.length)
    expect(acts.map(act => outcomeOf(TAKEN_SINCE[at] ?? [], who ?? '', did ?? '', act))).toEqual(expected)
  })
})

/** The server's side, which knows nothing of what the device has saved. */
function changedThere(before: Encounters, who: string, did: string): Encounters {
  // The colleague has stopped it, and later prescribed it again.
  if (did === 'given anew')
    return sent([...changedThere(before, who, 'stopped it'), inEncounter('later', tea(THEIRS))], { fromHere: false })
  const change = others[did]
  if (change) {
    const order = change(before.flatMap(drugOrdersOf)[0] ?? {})
    return sent([...before, inEncounter(who === 'a colleague' ? 'theirs' : 'yours', order)], { fromHere: false })
  }
  const ended =
    did === 'deleted it'
      ? { voided: true }
      : { effectiveStopDate: did === 'let it end' ? DateUtil.subtractDays(NOW, 1) : undefined }
  return before.map(each => ({ ...each, drugOrders: each.drugOrders?.map(order => ({ ...order, ...ended })) }))
}

function fateOf(stored: EncounterTransaction, others: Encounters): string {
  const encounters = [...others, stored]
  if (withoutIdleDrugEnds(stored, encounters).drugOrders?.every(({ uuid }) => uuid)) return 'left out'
  return refusedDrugOrders(stored, encounters).length ? 'waits' : 'sent'
}

function fateOfUnsent(before: Encounters, who: string, did: string, act: (shown: DrugOrderRecord) => DrugOrderRecord) {
  const [shown = {}] = before.flatMap(drugOrdersOf)
  const saved = mergeSavedEncounter(undefined, inEncounter('yours', act(shown)), before)
  const known = changedThere(before, who, did)
  const answered = known.find(({ encounterUuid }) => encounterUuid === 'yours')?.drugOrders ?? []
  const stored = { ...saved, drugOrders: [...answered, ...(saved.drugOrders ?? [])] }
  return fateOf(
    stored,
    known.filter(({ encounterUuid }) => encounterUuid !== 'yours'),
  )
}

describe('Before yours is sent', () => {
  it.each(cellsOf(RULES_OF_SENDING).slice(2))('%s has %s', (who, did, ...outcomes) => {
    const fates = outcomes.map((expected, at) => {
      const act = yours[at]
      const before = TAKEN_SINCE[at === 0 ? 0 : 1] ?? []
      return expected && act && fateOfUnsent(before, who ?? '', did ?? '', act)
    })
    expect(fates).toEqual(outcomes)
  })
})

describe('The time of a drug', () => {
  const daysAgo = (days: number, encounterUuid: string, order: DrugOrderRecord) => ({
    ...inEncounter(encounterUuid, order),
    encounterDateTime: DateUtil.subtractDays(NOW, days),
  })

  // The server takes no moment before the consultation.
  it.each([1, 2])('begins a second after it has ended in a dated back consultation, by a stop of %s days ago', days => {
    const before = sent([daysAgo(3, 'earlier', tea(FIRST))])
    const [[shown = {}], yesterday] = [before.flatMap(drugOrdersOf), DateUtil.subtractDays(NOW, 1)]
    const stopDate = DateUtil.subtractDays(NOW, days)
    const end = { dateActivated: stopDate, scheduledDate: stopDate, dateStopped: stopDate }
    const stopped = save(before, daysAgo(1, 'yours', stopOf(shown, end)))
    const given = save(stopped, daysAgo(1, 'yours', tea(YOURS)))
      .flatMap(drugOrdersOf)
      .at(-1)
    const secondOf = (date: unknown) => Math.floor(Number(date) / 1000)
    expect(secondOf(given?.dateActivated)).toBe(secondOf(yesterday) + 1)
  })

  it('changes in a consultation that is dated back no earlier than the new dose begins', () => {
    const before = sent([daysAgo(4, 'earlier', tea(FIRST))])
    const [[shown = {}], yesterday] = [before.flatMap(drugOrdersOf), DateUtil.subtractDays(NOW, 1)]
    const revised = { ...tea(YOURS), scheduledDate: yesterday }
    const [, yours] = save(before, daysAgo(3, 'yours', replacementOf(shown, revised)))
    expect(Math.floor(Number(yours?.drugOrders?.[0]?.dateActivated) / 1000)).toBe(Math.floor(Number(yesterday) / 1000))
  })

  it.each([
    ['the same', FIRST, 'left out'],
    ['another', YOURS, 'waits'],
  ])(
    'of a drug that has run out since is shortened; with %s dose that is %s once the server has refused it',
    (_, dose, expected) => {
      const before = sent([daysAgo(6, 'earlier', tea(FIRST))])
      const [shown = {}] = before.flatMap(drugOrdersOf)
      const [, stored] = save(before, daysAgo(4, 'yours', replacementOf(shown, { ...tea(dose), duration: 2 })))
      if (!stored) throw new Error('Nothing was saved')
      const refused = stored.drugOrders?.map(({ localUuid }) => localUuid)
      expect([stored, withoutIdleDrugEnds(stored, before, refused)].map(each => fateOf(each, before))).toEqual([
        'sent',
        expected,
      ])
    },
  )

  it('ends when it was stopped, also in a consultation that is dated back further', () => {
    const before = sent([daysAgo(5, 'earlier', tea(FIRST))])
    const [[shown = {}], yesterday] = [before.flatMap(drugOrdersOf), DateUtil.subtractDays(NOW, 1)]
    const end = { dateActivated: null, dateStopped: yesterday }
    const [, stopped] = save(before, daysAgo(3, 'yours', stopOf(shown, end)))
    expect(stopped?.drugOrders).toMatchObject([{ action: 'DISCONTINUE', dateActivated: yesterday }])
  })

  it('ends by the stop of a refused revision that has gone meanwhile', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const refused = { ...replacementOf(shown, tea(YOURS)), isRefused: true }
    expect(taken(save(before, inEncounter('yours', stop(refused))))).toBe('none')
  })

  it('does not go on by an unsent refill after a colleague has ended it, though from tomorrow on', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const refill = { ...tea(FIRST), follows: shown.uuid, scheduledDate: DateUtil.addDays(NOW, 5) }
    const [, saved] = save(before, inEncounter('yours', refill))
    const dateStopped = DateUtil.addDays(NOW, 1)
    const ended = before.map(each => ({
      ...each,
      drugOrders: each.drugOrders?.map(order => ({ ...order, dateStopped, effectiveStopDate: dateStopped })),
    }))
    const fates = [before, ended].map(others => {
      const present = withPresentTimes([...others, ...(saved ? [saved] : [])])
      return present.slice(-1).map(stored => fateOf(stored, present.slice(0, -1)))
    })
    expect(fates).toEqual([['sent'], ['waits']])
  })

  it('is not revised after others have ended it, though the device knows no more than the day', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const all = save(before, inEncounter('yours', replacementOf(shown, tea(YOURS))))
    const [revised = all[0], tomorrow] = [all[1], DateUtil.addDays(NOW, 1)]
    const ended = all.map(each => ({
      ...each,
      drugOrders: each.drugOrders?.map(order => (order.uuid ? { ...order, dateStopped: tomorrow } : order)),
    }))
    const isTooLate = (active: readonly DrugOrderRecord[], known: readonly EncounterTransaction[]) =>
      revised && isGivenMeanwhile(revised, known, active, tomorrow)
    expect([isTooLate([shown], all), isTooLate([], ended)]).toEqual([false, true])
  })

  it('goes on by a refill of what this device has told the server of its stop', () => {
    const yesterday = DateUtil.subtractDays(NOW, 1)
    const [first] = sent([daysAgo(2, 'earlier', { ...tea(FIRST), localUuid: 'tea' })])
    const [given = {}] = first?.drugOrders ?? []
    const end = { autoExpireDate: yesterday, effectiveStopDate: yesterday, uuid: 'end', localUuid: 'tea' }
    const stopped = withStop({ ...given, ...end, action: 'REVISE', previousOrderUuid: given.uuid }, {})
    const refill = inEncounter('yours', { ...tea(FIRST), follows: 'tea', scheduledDate: DateUtil.addDays(NOW, 3) })
    const known = [{ ...daysAgo(2, 'earlier', given), drugOrders: [given, stopped] }, refill]
    expect(isGivenMeanwhile(refill, known, [], DateUtil.today())).toBe(false)
  })

  it('is not given twice beside an unsent revision, however long it is to last', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const revised = save(before, inEncounter('theirs', replacementOf(shown, tea(THEIRS))))
    expect(() => save(revised, inEncounter('yours', { ...tea(YOURS), duration: 30 }))).toThrow('more.than.one')
  })

  it('that a colleague has refilled into your unsent revision is in the way of no other drug', () => {
    const before = sent([daysAgo(3, 'earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const revised = save(before, inEncounter('yours', replacementOf(shown, tea(YOURS))))
    const refill = { ...tea(FIRST), scheduledDate: DateUtil.addDays(NOW, 2) }
    const refilled = [...revised, ...sent([inEncounter('theirs', refill)], { fromHere: false })]
    const honey = { ...tea(YOURS), drugNonCoded: 'Honey' }
    expect(taken(save(refilled, inEncounter('yours', honey)))).toBe('theirs and yours and yours')
  })

  it('of a revision counts from its save, also when its screen has not shown the refill that it would reach into', () => {
    const morning = DateUtil.getDate(NOW)
    const today = (order: DrugOrderRecord) => ({ ...inEncounter('yours', order), encounterDateTime: morning })
    const given = sent([today({ ...tea(FIRST), localUuid: 'first' })])
    const [shown = {}] = given.flatMap(drugOrdersOf)
    const refilled = save(given, today({ ...tea(FIRST), scheduledDate: DateUtil.addDays(morning, 5) }))
    expect(() => save(refilled, today(replacementOf(shown, tea(YOURS))))).toThrow('more.than.one')
  })

  it('changes in the place of its refill, also when a server whose clock is ahead has it begin tomorrow', () => {
    const tomorrow = DateUtil.addDays(NOW, 1)
    const before = sent([{ ...inEncounter('theirs', tea(FIRST)), encounterDateTime: tomorrow }])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const refill = { ...tea(FIRST), follows: shown.uuid, scheduledDate: DateUtil.addDays(NOW, 6) }
    const refilled = save(before, inEncounter('yours', refill))
    const stops = refilled.slice(-1).flatMap(drugOrdersOf)
    const revision = replacementOf(shown, { ...tea(YOURS), scheduledDate: tomorrow })
    const drugOrders = [revision, ...stops.map(order => stop(order, refilled))]
    expect(taken(save(refilled, { ...inEncounter('yours', revision), drugOrders }))).toBe('yours')
  })

  it('begins a second after its order, also when two windows change one that a server ahead has begin tomorrow', () => {
    const tomorrow = DateUtil.addDays(NOW, 1)
    const before = sent([{ ...inEncounter('theirs', tea(FIRST)), encounterDateTime: tomorrow }])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const change = () => inEncounter('yours', replacementOf(shown, { ...tea(YOURS), scheduledDate: tomorrow }))
    const changed = save(save(before, change()), change())
    const [{ scheduledDate } = {}] = changed.flatMap(({ drugOrders = [] }) => drugOrders.filter(({ uuid }) => !uuid))
    expect(Number(scheduledDate) - Number(shown.dateActivated)).toBe(1000)
  })

  it('changes behind the stop of a refill that was in its way, when a colleague has stopped that, too', () => {
    const refill = { ...tea(FIRST), scheduledDate: DateUtil.addDays(NOW, 2) }
    const before = sent([daysAgo(3, 'first', tea(FIRST)), daysAgo(3, 'refill', refill)])
    const [shown = {}, ahead = {}] = before.flatMap(drugOrdersOf)
    const revised = daysAgo(2, 'yours', replacementOf(shown, tea(YOURS)))
    const stopped = sent([...before, inEncounter('theirs', stop(ahead))], { fromHere: false })
    const [present] = withPresentTimes([revised, ...stopped]).flatMap(drugOrdersOf)
    const secondOf = (date: unknown) => Math.floor(Number(date) / 1000)
    expect(secondOf(present?.dateActivated)).toBe(secondOf(NOW) + 1)
  })

  it('is corrected as your screen has named it, though you had stopped an order of it a moment before', () => {
    const wait = (seconds: number) => vi.spyOn(clock, 'now').mockReturnValue(DateUtil.addSeconds(NOW, seconds))
    wait(0)
    const first = sent(save([], inEncounter('yours', tea(FIRST))))
    const stopped = save(first, inEncounter('yours', stop(first.flatMap(drugOrdersOf)[0] ?? {})))
    wait(1)
    const again = save(stopped, inEncounter('yours', tea(THEIRS)))
    const shown = again[0]?.drugOrders?.at(-1) ?? {}
    wait(5)
    const other = save(again, inEncounter('yours', { ...tea(FIRST), drugNonCoded: 'Honey' }))
    const corrected = save(other, inEncounter('yours', replacementOf(shown, tea(YOURS))))
    expect(corrected[0]?.drugOrders?.map(({ dosingInstructions }) => dosingInstructions?.dose)).toContain(YOURS)
  })

  it('is put off with its refill, also by less than a minute', () => {
    const [first, refill] = [0, 5].map(days => ({ ...tea(FIRST), scheduledDate: DateUtil.addDays(NOW, days) }))
    const before = sent(save([], anEncounter({ encounterUuid: 'yours', drugOrders: [first ?? {}, refill ?? {}] })))
    const drugOrders = before.flatMap(drugOrdersOf).map((order, at) => {
      const scheduledDate = DateUtil.addSeconds(order.scheduledDate as Date, 30)
      return replacementOf(order, {
        ...tea(FIRST),
        scheduledDate,
        ...(at === 0 && { commentToFulfiller: 'With milk' }),
      })
    })
    const after = save(before, anEncounter({ encounterUuid: 'yours', drugOrders }))
    expect(standingIn(after.flatMap(drugOrdersOf)).map(({ action }) => action)).toEqual(['REVISE', 'REVISE'])
  })

  it('ends before the refill that a colleague has made of the stopped order, which begins on its last day', () => {
    const noon = DateUtil.addSeconds(DateUtil.getDate(NOW), 43_200)
    const refill = { ...tea(THEIRS), scheduledDate: DateUtil.addDays(DateUtil.subtractSeconds(noon, 3600), 5) }
    const yours = { ...inEncounter('yours', tea(YOURS)), encounterDateTime: noon }
    const theirs = sent([inEncounter('theirs', refill)], { fromHere: false })
    const [stored, ...others] = withPresentTimes([yours, ...theirs])
    expect(stored?.drugOrders).toMatchObject([{ autoExpireDate: DateUtil.subtractSeconds(refill.scheduledDate, 1) }])
    expect([yours, stored].map(each => each && fateOf(each, others))).toEqual(['waits', 'sent'])
  })

  it('is settled by a stop of either order, when a colleague has given the drug that you gave', () => {
    const theirs = sent([inEncounter('theirs', tea(THEIRS))], { fromHere: false })
    const both = [...save([], inEncounter('yours', tea(YOURS))), ...theirs]
    const [own = {}, other = {}] = both.flatMap(drugOrdersOf)
    expect(taken(save(both, inEncounter('yours', stop({ ...own, isRefused: true }))))).toBe('theirs')
    expect(taken(save(both, inEncounter('yours', stop(other, both))))).toBe('yours')
  })

  it('does not begin again by a refill of a colleague that your screen has not shown, when you stop it', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const refill = { ...tea(THEIRS), scheduledDate: DateUtil.addDays(NOW, 5) }
    const refilled = sent(save(before, inEncounter('theirs', refill)), { fromHere: false })
    expect(() => save(refilled, inEncounter('yours', stop(shown, before)))).toThrow('CHANGED_MEANWHILE')
    expect(taken(save(refilled, inEncounter('yours', stop(shown, refilled))))).toBe('theirs')
  })

  it('is left to the colleague who has revised it too, when you stop your own revision', () => {
    const before = sent([inEncounter('earlier', tea(FIRST))])
    const [shown = {}] = before.flatMap(drugOrdersOf)
    const theirs = sent([...before, inEncounter('theirs', replacementOf(shown, tea(THEIRS)))], { fromHere: false })
    const revised = save(before, inEncounter('yours', replacementOf(shown, tea(YOURS)))).slice(-1)
    const [own = {}] = revised.flatMap(drugOrdersOf)
    const settled = save([...theirs, ...revised], inEncounter('yours', stop({ ...own, isRefused: true })))
    expect([taken(settled), settled.at(-1)?.drugOrders]).toEqual(['theirs', []])
  })

  it.each([
    ['yesterday', -1, 'left out'],
    ['tomorrow', 1, 'waits'],
  ])('of an unsent order that you end %s, while a colleague gives the drug too', (_, days, expected) => {
    const given = save([], daysAgo(3, 'yours', tea(YOURS)))
    const [[shown = {}], until] = [given.flatMap(drugOrdersOf), DateUtil.addDays(NOW, days)]
    const [stored] = save(given, daysAgo(3, 'yours', stopOf(shown, { dateStopped: until, scheduledDate: until })))
    expect(stored && fateOf(stored, sent([daysAgo(3, 'theirs', tea(THEIRS))], { fromHere: false }))).toBe(expected)
  })

  it('stays as it is in a repeated save, though the server takes an end at midnight for the end of that day', () => {
    const midnight = DateUtil.getDate(DateUtil.addDays(NOW, 3))
    const yours = inEncounter('yours', { ...tea(YOURS), autoExpireDate: midnight })
    const atServer = sent(save([], yours)).map(each => ({
      ...each,
      drugOrders: each.drugOrders?.map(order => ({ ...order, autoExpireDate: DateUtil.addSeconds(midnight, 86_399) })),
    }))
    expect(save(atServer, yours).flatMap(drugOrdersOf)).toHaveLength(1)
  })
})
