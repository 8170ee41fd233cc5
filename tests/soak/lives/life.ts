import { vi } from 'vitest'
import type { EncounterTransaction } from '../../../app/common/records/encounter'
import { DateUtil } from '../../../app/common/util/dates/dateUtil'
import type { SandboxServer } from '../../../sandbox/server'
import { Chart } from '../../../sandbox/server/hospital/cases/chart'
import { clock as serverClock } from '../../../sandbox/server/hospital/dates'
import { Dice } from '../../../sandbox/server/hospital/seed'
import type { TestDevice } from '../../device/testDevice'
import type { Finding } from '../comparison'
import { factsOfEncounter, subjectOf } from '../facts'
import type { Change } from '../ledger'
import { TROUBLES } from '../network'
import { Clerk } from './clerk'
import { Colleague } from './colleague'
import { comingDays } from './drugs'
import { Expectations, factsOfLife, refusedDrugs, wasTakenSince } from './expectations'
import { consultElsewhere } from './otherDevice'
import { Seat } from './seat'
import type { Wire } from './wire'
import type { Entered, Workplace } from './workplace'

const STEPS = 14
const CALM_RUNS = 4
const [SECOND, MINUTE, HOUR] = [1000, 60_000, 3_600_000]
const FIRST_NUMBER = 21
const POST = 'POST *zanvikencounter'

type Step = readonly [times: number, play: () => Promise<unknown> | unknown]

/**
 * Some days of one patient: a doctor with two windows on one device and the visit page at its desk, at times another device
 * with the same login, a colleague at the server, and a network that loses, repeats and refuses. Everything follows from
 * the seed.
 */
export class Life {
  readonly findings: Finding[] = []
  readonly story: string[] = []
  private readonly dice: Dice
  private readonly patientUuid: string
  private readonly windows: readonly [Seat, Seat]
  private readonly clerk: Clerk
  private readonly colleague: Colleague
  private readonly expectations = new Expectations()
  private nextNumber = FIRST_NUMBER
  private hasLooked = false
  /** By dice of its own, so that the other lives stay as they were. */
  private readonly elsewhere: Dice
  private readonly sendsElsewhere: number | undefined
  /** All of it happens within a few minutes. */
  private readonly isInHaste: boolean

  constructor(
    seed: number,
    private readonly device: TestDevice,
    private readonly wire: Wire,
  ) {
    this.dice = new Dice('life', seed)
    this.elsewhere = new Dice('another device', seed)
    this.sendsElsewhere = this.elsewhere.chance(0.25) ? this.elsewhere.number(1, STEPS - 4) : undefined
    this.isInHaste = new Dice('haste', seed).chance(0.15)
    const person = { givenName: 'Asha', familyName: 'Lama', gender: 'F', ageInDays: 9000 } as const
    this.patientUuid = new Chart(this.server.hospital, { ...person, identifier: `LIF${seed}` }).patientUuid
    this.windows = [
      new Seat(device, this.patientUuid, ['Allergies', 'Advice Given']),
      new Seat(device, this.patientUuid, ['History Notes', 'Examination Notes']),
    ]
    this.clerk = new Clerk(device, this.patientUuid)
    this.colleague = new Colleague(this.server, this.patientUuid)
  }

  async play(): Promise<this> {
    await this.device.synchronise()
    for (const place of [...this.windows, this.clerk]) await this.open(place)
    for (let step = 0; step < STEPS && this.findings.length === 0; step++) {
      this.pass(this.pause())
      if (step === this.sendsElsewhere) await this.hearOfOtherDevice()
      await this.step()
    }
    if (this.findings.length === 0) await this.recover()
    return this
  }

  private pause(): number {
    if (this.isInHaste) return this.dice.number(1, 20) * SECOND
    return this.dice.chance(0.1) ? this.dice.number(2, 30) * HOUR : this.dice.number(2, 20) * MINUTE
  }

  private async hearOfOtherDevice(): Promise<void> {
    const { clerk, device, elsewhere, patientUuid, server, windows } = this
    this.workElsewhere(change => consultElsewhere(server, patientUuid, change))
    if ((await device.synchronise()) === 'succeeded') this.expectations.fetched(await this.onDevice())
    await this.open(elsewhere.pick(clerk.isOver ? windows : [...windows, clerk]))
  }

  private get server(): SandboxServer {
    return this.device.server
  }

  private pass(milliseconds: number): void {
    vi.setSystemTime(Date.now() + milliseconds)
  }

  private async step(): Promise<void> {
    const { clerk, dice, windows } = this
    const places = clerk.isOver ? windows : [...windows, clerk]
    const steps: readonly Step[] = [
      [15, () => this.work(dice.pick(windows))],
      [clerk.isOver ? 0 : 5, () => this.work(clerk)],
      [4, () => this.open(dice.pick(places), true)],
      [2, () => Promise.all([this.work(dice.pick(places)), this.synchronise()])],
      [6, async () => (await this.synchronise()) && this.expectations.fetched(await this.onDevice())],
      [4, () => this.workElsewhere(change => this.colleague.prescribe(dice, change))],
      [2, () => this.workElsewhere(change => this.colleague.measure(change))],
      [2, () => this.workElsewhere(change => this.colleague.charge(change))],
      [this.hasLooked ? 0 : 1, () => this.look(dice.pick(windows))],
    ]
    // As often as its number says.
    await dice.pick(steps.flatMap(([times, play]) => Array.from({ length: times }, () => play)))()
    this.findings.push(...this.expectations.check(await this.onDevice(), 'the device'))
  }

  private async open(place: Workplace, mayComeBack = false): Promise<void> {
    place.shownAt = this.expectations.now()
    const stored = await this.storedEncounters()
    await place.open(mayComeBack && this.dice.chance(0.5))
    this.tell(`${this.nameOf(place)} opens ${place.encounterUuid}`)
    // A synchronisation may bring more, or replace some of it, meanwhile.
    const still = this.recordedOfLate(await this.storedEncounters())
    const shown = this.textsIn(place.encounter ?? {})
    const unseen = this.recordedOfLate(stored).filter(text => still.includes(text) && !shown.includes(text))
    if (unseen.length)
      this.findings.push({ harm: 'lost', text: `The ${this.nameOf(place)} is opened without ${unseen.join(', ')}` })
  }

  /** What this login has recorded a moment ago, on whichever device. */
  private recordedOfLate(stored: readonly EncounterTransaction[]): readonly string[] {
    const { currentProvider } = this.windows[0].prescriber.page.session
    const isRecent = ({ encounterDateTime, providers }: EncounterTransaction) =>
      providers?.[0]?.uuid === currentProvider?.uuid &&
      Math.abs(Number(DateUtil.now()) - Number(DateUtil.parse(encounterDateTime))) < HOUR / 2
    return stored.filter(isRecent).flatMap(each => this.textsIn(each))
  }

  /** A test that both devices have ordered stands on a screen once. */
  private textsIn(encounter: object): readonly string[] {
    const facts = factsOfEncounter({ ...(encounter as EncounterTransaction), drugOrders: [] })
    return facts.map(({ subject, change }) => / test .*/.exec(subject)?.[0] ?? String(change))
  }

  private nameOf(place: Workplace): string {
    return place === this.clerk ? 'desk' : `window ${this.windows.indexOf(place as Seat)}`
  }

  private async work(place: Workplace): Promise<void> {
    const { expectations } = this
    const entries = await place.enter(this.dice, this.nextNumber++)
    const words = `${this.nameOf(place)}: ${entries.map(each => `${each.what} ${each.change}`).join(', ')}`
    // A drug that is stopped has ended by the time of the save.
    this.pass(SECOND)
    const encounter = await place.goesInto()
    const isSaved = await place.save()
    if (isSaved && encounter && encounter !== place.encounterUuid)
      this.findings.push({ harm: 'doubled', text: `A second encounter beside ${encounter}: ${words}` })
    this.tell(`${words} - ${isSaved ? 'saved' : place.errors}`)
    if (isSaved) expectations.saved(place, place.shownAt, place.changesOf(entries))
    else if (!(await this.isRightlyRefused(place, entries)))
      this.findings.push({ harm: 'lost', text: `Refused without a good reason that was told: ${words}` })
    if (isSaved) place.shownAt = expectations.now()
    else await this.open(place)
    this.findings.push(...expectations.check(await this.onDevice(), 'the device'))
  }

  /** The doctor is told, and others have changed the same thing since, or the drug is in the way of a new order of it. */
  private async isRightlyRefused(place: Workplace, entries: readonly Entered[]): Promise<boolean> {
    if (place.errors.length === 0) return false
    const isNews = ({ subject }: Change) => this.expectations.isNewsFor(place, place.shownAt, subject)
    if (place.changesOf(entries).some(isNews)) return true
    const stored = await this.storedEncounters()
    return entries.some(({ kind, what }) => kind === 'drug' && wasTakenSince(place.encounterDateTime, what, stored))
  }

  /** One impression in a life: further ones would stand beside it. */
  private async look(seat: Seat): Promise<void> {
    this.hasLooked = true
    const { subject, change } = await seat.look(this.nextNumber++)
    this.expectations.saved(seat, seat.shownAt, [{ subject, change }])
    this.tell(`${this.nameOf(seat)}: impression ${change}`)
  }

  private workElsewhere(work: (change: number) => Change | readonly Change[] | undefined): void {
    const before = this.atServer()
    for (const change of [work(this.nextNumber++) ?? []].flat()) {
      const known = before.find(({ subject }) => subject === change.subject)?.change
      this.expectations.changedAtServer(this.colleague, change, known)
      this.tell(`colleague: ${change.subject} ${change.change}`)
    }
  }

  /** Answers whether everything went well. */
  private async synchronise(): Promise<boolean> {
    const { dice, server, wire } = this
    const trouble = dice.chance(0.5) ? { ...dice.pick(TROUBLES)(dice), delay: 0 } : undefined
    wire.repeatsPosts = dice.chance(0.15)
    const end = trouble && server.faults.add({ ...trouble, request: POST, times: dice.number(1, 2) })
    const result = await this.device.synchronise()
    end?.()
    wire.repeatsPosts = false
    this.tell(`synchronised: ${result} ${JSON.stringify(trouble)}`)
    return result === 'succeeded'
  }

  private async recover(): Promise<void> {
    // A server takes nothing that is dated ahead of its clock.
    this.pass(Math.max(0, Date.now() - Number(serverClock.now())))
    for (let run = 0; run < CALM_RUNS; run++) {
      this.pass(MINUTE)
      await this.device.synchronise()
    }
    for (const drug of refusedDrugs(await this.storedEncounters()))
      this.expectations.refused(subjectOf(this.patientUuid, 'drug', drug))
    this.expectations.fetched(await this.onDevice())
    this.findings.push(
      ...this.expectations.check(await this.onDevice(), 'the device'),
      ...this.expectations.check(this.atServer(), 'the server'),
    )
    await this.compareComingDays(this.windows[0])
  }

  private async compareComingDays(seat: Seat): Promise<void> {
    await seat.open()
    const orders = this.server.hospital.encounters.of(this.patientUuid).flatMap(({ drugOrders = [] }) => drugOrders)
    for (const [listed, stored] of comingDays(seat.prescriber, orders))
      if (listed !== stored)
        this.findings.push({ harm: 'lost', text: `The coming days on the device: ${listed}; at the server: ${stored}` })
  }

  private async storedEncounters() {
    const stored = await this.device.store.getEncountersByPatientUuid(this.patientUuid)
    return stored.map(({ encounter }) => encounter)
  }

  private async onDevice() {
    return factsOfLife(this.patientUuid, await this.storedEncounters())
  }

  private atServer() {
    return factsOfLife(this.patientUuid, this.server.hospital.encounters.of(this.patientUuid))
  }

  private tell(event: string): void {
    this.story.push(`${new Date().toISOString().slice(5, 16)} ${event}`)
  }
}
