import { setTimeout as pause } from 'node:timers/promises'
import type { SandboxServer } from '../../sandbox/server'
import { Dice } from '../../sandbox/server/hospital/seed'
import type { Browser, Window } from './browser'
import { Colleagues } from './colleagues'
import { checkArrivals, checkRegistered } from './comparison'
import { differingFields } from './differences'
import { atCall, untilOneEnds } from './endings'
import { factsOfPatient, noteOf } from './facts'
import { habitsBy, unusual } from './habits'
import { aHospital, PATIENTS } from './hospital'
import { Ledger } from './ledger'
import { Network } from './network'
import type { Story } from './story'
import { TabletShell } from './tablet'
import { tryUpTo } from './tryUpTo'
import type { Staff, Way } from './way'

/**
 * Of the hospital's patients the device treats the first few. Colleagues edit the others at any time, and of these what
 * nobody edits on the device, while that is switched off.
 */
const TREATED = 2
const WORKING_LIVES = 3
/** About so many requests make a first synchronisation. */
const FILLING_REQUESTS = 200
const CALM_RUNS = 5
const A_BREAK = 60_000
/** About so many records are downloaded for each save. */
const DOWNLOADED_FOR_ONE = 6
/** Outlasts a restart of the browser, but not the time that the push queue gives a post. */
const HELD_UP = 7000
/** About so many calls of a tablet's shell make a save. */
const CALLS_OF_A_SAVE = 30
/** In milliseconds: many times what it takes on a busy machine. */
const LONGEST_LIFE = 900_000

/**
 * One device and its hospital: killed while it fills itself, if it is new, killed again and again at work, and at last
 * left in peace and compared.
 */
export class Round {
  readonly network: Network
  readonly ledger: Ledger
  private readonly shell: TabletShell
  private readonly server: SandboxServer
  private readonly known: readonly string[]
  private readonly staff: Staff
  private readonly colleagues: Colleagues
  private lives = 0
  private clockAhead = 0
  private isPostHeldUp = false

  constructor(
    private readonly seed: number,
    private readonly way: Way,
    private readonly story: Story,
    private readonly startBrowser: () => Browser,
  ) {
    this.server = aHospital(way, habitsBy(seed))
    this.shell = new TabletShell(`soak ${seed}`)
    const { hospital } = this.server
    this.known = Array.from({ length: PATIENTS }, (_, number) => hospital.population.uuidAt(number))
    const past = new Set(this.known.flatMap((_, number) => hospital.encounters.pastOf(number)))
    this.network = new Network(seed, this.server, this.shell, story, way.keepsOwnTime)
    this.ledger = new Ledger(this.known.slice(0, TREATED), past, story)
    this.staff = way.staff(seed, this.ledger, hospital)
    this.colleagues = new Colleagues(hospital)
  }

  /** What this hospital's server does differently. */
  get habits(): readonly string[] {
    return unusual(this.server.hospital.habits)
  }

  get work() {
    const posts = this.server.journal.records.filter(({ path }) => path.includes('/zanvikcore/')).length
    const kills = Math.min(this.lives, WORKING_LIVES + (this.way.setUp ? 0 : 1))
    return { ...this.ledger.counts, posts, 'network faults': this.network.troubles, kills }
  }

  async play(): Promise<void> {
    const { isTablet, setUp } = this.way
    if (isTablet && setUp) await this.prepare(setUp)
    if (!setUp) await this.live((browser, dice) => this.dieFilling(browser, dice))
    for (let life = 0; life < WORKING_LIVES; life++) await this.live((browser, dice) => this.dieWorking(browser, dice))
    await this.live(browser => this.recover(browser))
  }

  private async prepare(setUp: NonNullable<Way['setUp']>): Promise<void> {
    this.network.weather = 'calm'
    const browser = this.startBrowser()
    await setUp(browser).finally(() => browser.close())
    this.network.weather = 'filling'
  }

  /**
   * Starts the browser on what the last one has left, and sees to it that it dies. A while passes before the next
   * start, unless that can overtake a post.
   */
  private async live(life: (browser: Browser, dice: Dice) => Promise<unknown>): Promise<void> {
    const dice = new Dice(`life ${this.lives}`, this.seed)
    const browser = this.startBrowser()
    this.story.tell(`Life ${this.lives} begins`)
    try {
      await browser.untilKilled(browser.limited('a step on the screen', life(browser, dice), LONGEST_LIFE))
    } finally {
      this.network.onRequest = undefined
      this.shell.onCall = undefined
      this.ledger.onSave = undefined
      await browser.kill()
      this.ledger.cutAllShort()
      this.story.tell(`The browser is dead${this.isPostHeldUp ? ', and a post on its way' : ''}`)
    }
    this.lives++
    if (this.isPostHeldUp) return
    await this.network.settle()
    for (const uuid of this.known.slice(0, TREATED)) this.colleagues.addTo(uuid, noteOf(this.lives))
    if (!this.way.keepsOwnTime) this.clockAhead += A_BREAK
  }

  /** On a tablet between two calls of its shell. */
  private killSoon(browser: Browser, milliseconds: number): void {
    const calls = new Dice(`calls ${this.lives}`, this.seed).number(1, CALLS_OF_A_SAVE)
    if (this.way.isTablet) this.shell.onCall = atCall(calls, () => browser.kill())
    else browser.killIn(milliseconds)
  }

  private async open(browser: Browser): Promise<Window> {
    const window = await this.staff.open(browser, this.clockAhead)
    await this.ledger.resume(window)
    return window
  }

  private async dieFilling(browser: Browser, dice: Dice): Promise<void> {
    const milliseconds = dice.number(0, 20)
    this.network.onRequest = atCall(dice.number(1, FILLING_REQUESTS), () => this.killSoon(browser, milliseconds))
    await this.open(browser)
  }

  private async dieWorking(browser: Browser, dice: Dice): Promise<void> {
    const killedAt = dice.pick(['save', 'post', 'record'])
    // As a share of the time that a save takes, the moment falls into the same steps on a fast machine and on a slow
    // one.
    const share = dice.number(0, killedAt === 'save' ? 120 : 200) / 100
    const leavesPostBehind = killedAt === 'post' && dice.chance(0.3)
    const perCall = killedAt === 'record' ? DOWNLOADED_FOR_ONE : 1
    const fuse = atCall(dice.number(...this.way.killedBetween) * perCall, () => {
      this.killSoon(browser, share * this.ledger.lastSaveTook)
      return leavesPostBehind && this.holdUpPost()
    })
    const hasSecondWindow = dice.chance(0.5)
    this.network.weather = 'filling'
    const window = await this.open(browser)
    const synchronising = this.way.keepsOwnTime ? [] : [window]
    const beside = hasSecondWindow ? [await browser.joinWindow(this.clockAhead)] : []
    this.network.weather = 'working'
    this.network.onRequest = kind => kind === killedAt && fuse()
    this.ledger.onSave = () => killedAt === 'save' && fuse()
    const work = async () => {
      for (let turn = 0; turn < this.way.mostTurnsInALife; turn++) {
        this.editElsewhere(dice)
        await this.staff.work(window)
      }
    }
    await untilOneEnds(browser, [
      work(),
      ...[...synchronising, ...beside].map((each, number) => this.keepSynchronising(each, number)),
      ...beside.map(each => this.keepWorking(each)),
    ])
  }

  private async keepWorking(window: Window): Promise<never> {
    for (;;) await this.staff.workBeside(window)
  }

  private async holdUpPost(): Promise<void> {
    this.isPostHeldUp = true
    await pause(HELD_UP)
    this.isPostHeldUp = false
  }

  private async keepSynchronising(window: Window, number: number): Promise<never> {
    const dice = new Dice(`runs ${this.lives} ${number}`, this.seed)
    for (;;) {
      this.editElsewhere(dice)
      await window.synchronise()
      await pause(dice.number(0, this.way.betweenRuns))
    }
  }

  private editElsewhere(dice: Dice): void {
    this.colleagues.rename(this.known[dice.number(TREATED, PATIENTS - 1)] ?? '', dice)
  }

  private async recover(browser: Browser): Promise<void> {
    this.network.weather = 'calm'
    const window = await this.open(browser)
    const undone = await tryUpTo(CALM_RUNS, () => window.synchronise())
    const { ledger, server } = this
    if (undone) ledger.report([{ harm: 'lost', text: `After ${CALM_RUNS} runs over a good network: ${undone}` }])
    await this.network.settle()
    const patients = new Set([...this.known, ...ledger.recorded.keys()])
    ledger.report([...checkArrivals(server.journal.records), ...checkRegistered(server.journal.records, patients)])
    ledger.report(this.colleagues.check())
    for (const uuid of patients) await this.compareFiles(window, uuid)
  }

  private async compareFiles(window: Window, uuid: string): Promise<void> {
    const { ledger } = this
    const { hospital } = this.server
    const [patient, encounters] = [hospital.patients.find(uuid), hospital.encounters.of(uuid)]
    const recorded =
      ledger.recorded.get(uuid) ?? new Map(factsOfPatient(patient).map(({ subject, change }) => [subject, change]))
    const file = await window.fileOf(uuid)
    ledger.checkFile(recorded, { patient, encounters }, 'the server')
    ledger.checkFile(recorded, file, 'the device')
    const types = ledger.begunOf(encounters).map(({ encounterType }) => encounterType)
    // A round is shorter than a session.
    if (new Set(types).size < types.length)
      ledger.report([{ harm: 'doubled', text: `${uuid} has encounters ${types.join(', ')} of one session` }])
    ledger.report(
      differingFields(file, { patient, encounters }).map(text => ({
        harm: 'lost',
        text: `${uuid} on the device: ${text}`,
      })),
    )
  }
}
