import { setTimeout as pause } from 'node:timers/promises'
import { createServer } from '../../sandbox/server'
import { locationNamed } from '../../sandbox/server/hospital/locations'
import { Dice } from '../../sandbox/server/hospital/seed'
import { Browser, type Window } from './browser'
import { Clinician } from './clinician'
import { checkArrivals, compare, type Finding } from './comparison'
import { factsOfFile, factsOfPatient, noteOf } from './facts'
import { Network } from './network'

const PATIENTS = 24
/** Of the hospital's patients the device treats the first few. Colleagues edit the others. */
const TREATED = 2
const WORKING_LIVES = 3
const MOST_SAVES_IN_A_LIFE = 40
/** About so many requests make a first synchronisation. */
const FILLING_REQUESTS = 200
const FILLING_RUNS = 30
const CALM_RUNS = 5
const A_BREAK = 60_000
/** Outlasts a restart of the browser, but not the time that the push queue gives a post. */
const HELD_UP = 7000
const LONGEST_LIFE = 300_000

/**
 * One new device and its hospital: killed while it fills itself, killed again and again at work, and at last left in
 * peace and compared.
 */
export class Round {
  private readonly server = createServer({ patients: PATIENTS, patientsPerFile: 3 })
  readonly network: Network
  private readonly clinician: Clinician
  private readonly found = new Map<string, Finding>()
  private lives = 0
  private clockAhead = 0
  private isPostHeldUp = false

  constructor(
    private readonly seed: number,
    private readonly address: string,
    private readonly profile: string,
  ) {
    const treated = Array.from({ length: TREATED }, (_, number) => this.server.hospital.population.uuidAt(number))
    this.network = new Network(seed, this.server)
    this.clinician = new Clinician(seed, treated, findings => this.report(findings))
  }

  get findings(): readonly Finding[] {
    return [...this.found.values()]
  }

  get work() {
    const posts = this.server.journal.records.filter(({ path }) => path.includes('/zanvikcore/')).length
    return {
      saves: this.clinician.saves,
      posts,
      'network faults': this.network.troubles,
      kills: Math.min(this.lives, 1 + WORKING_LIVES),
    }
  }

  async play(): Promise<void> {
    await this.live((browser, dice) => this.dieFilling(browser, dice))
    for (let life = 0; life < WORKING_LIVES; life++) await this.live((browser, dice) => this.dieWorking(browser, dice))
    await this.live(browser => this.recover(browser))
  }

  /**
   * Starts the browser on what the last one has left, and sees to it that it dies. A while passes before the next
   * start, unless that can overtake a post.
   */
  private async live(life: (browser: Browser, dice: Dice) => Promise<unknown>): Promise<void> {
    const dice = new Dice(`life ${this.lives}`, this.seed)
    const browser = new Browser(this.profile, this.address)
    try {
      await Promise.race([browser.untilKilled(life(browser, dice)), hangs()])
    } finally {
      this.network.onRequest = undefined
      await browser.kill()
    }
    this.lives++
    if (this.isPostHeldUp) return
    await this.network.settle()
    this.clockAhead += A_BREAK
  }

  private async open(browser: Browser): Promise<Window> {
    const window = await browser.openWindow()
    const location = locationNamed('OPD') ?? { uuid: '' }
    await window.logIn({ username: 'doctor', password: 'Doctor123', location, clockAhead: this.clockAhead })
    const trouble = await tryUpTo(FILLING_RUNS, () => window.fill())
    if (trouble) throw new Error(`The first synchronisation never ends: ${trouble}`)
    await this.clinician.resume(window)
    return window
  }

  private async dieFilling(browser: Browser, dice: Dice): Promise<void> {
    const milliseconds = dice.number(0, 20)
    this.network.onRequest = atCall(dice.number(1, FILLING_REQUESTS), () => browser.killIn(milliseconds))
    await this.open(browser)
  }

  private async dieWorking(browser: Browser, dice: Dice): Promise<void> {
    const killedAt = dice.pick(['save', 'post'])
    // As a share of the time that a save takes, the moment falls into the same steps on a fast machine and on a slow
    // one.
    const share = dice.number(0, killedAt === 'save' ? 100 : 200) / 100
    const leavesPostBehind = killedAt === 'post' && dice.chance(0.3)
    const fuse = atCall(dice.number(6, 24), () => {
      browser.killIn(share * this.clinician.lastSaveTook)
      return leavesPostBehind && this.holdUpPost()
    })
    const hasSecondWindow = dice.chance(0.3)
    this.network.weather = 'filling'
    const window = await this.open(browser)
    const other = hasSecondWindow ? await browser.openWindow() : undefined
    await other?.join(this.clockAhead)
    this.network.weather = 'working'
    this.network.onRequest = kind => kind === killedAt && fuse()
    const work = async () => {
      for (let save = 0; save < MOST_SAVES_IN_A_LIFE; save++)
        await this.clinician.work(window, () => killedAt === 'save' && fuse())
    }
    await untilOneEnds(browser, [
      work(),
      ...[window, other].flatMap((each, number) => (each ? this.keepSynchronising(each, number) : [])),
    ])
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
      await pause(dice.number(0, 200))
    }
  }

  private editElsewhere(dice: Dice): void {
    const { hospital } = this.server
    const patient = hospital.patients.find(hospital.population.uuidAt(dice.number(TREATED, PATIENTS - 1)))
    const names = patient?.person.names?.map(name => ({ ...name, middleName: noteOf(dice.number(1, 1e6)) }))
    if (patient) hospital.changePatient({ ...patient, person: { ...patient.person, names } })
  }

  private async recover(browser: Browser): Promise<void> {
    this.network.weather = 'calm'
    const window = await this.open(browser)
    const undone = await tryUpTo(CALM_RUNS, () => window.synchronise())
    if (undone) this.report([{ harm: 'lost', text: `After ${CALM_RUNS} runs over a good network: ${undone}` }])
    await this.network.settle()
    this.report(checkArrivals(this.server.journal.records))
    const { population } = this.server.hospital
    const known = Array.from({ length: PATIENTS }, (_, number) => population.uuidAt(number))
    for (const uuid of new Set([...known, ...this.clinician.recorded.keys()])) await this.compareFiles(window, uuid)
  }

  private async compareFiles(window: Window, uuid: string): Promise<void> {
    const { hospital } = this.server
    const [patient, encounters] = [hospital.patients.find(uuid), hospital.encounters.of(uuid)]
    const recorded =
      this.clinician.recorded.get(uuid) ??
      new Map(factsOfPatient(patient).map(({ subject, change }) => [subject, change]))
    this.report(compare(recorded, factsOfFile(patient, encounters), 'the server'))
    this.report(await this.clinician.check(window, uuid, recorded))
    const file = await window.fileOf(uuid)
    const onDevice = new Set([file.patient?.uuid, ...file.encounters.map(({ encounterUuid }) => encounterUuid)])
    const missing = [uuid, ...encounters.map(({ encounterUuid }) => encounterUuid)].filter(
      record => !onDevice.has(record),
    )
    this.report(missing.map(record => ({ harm: 'lost', text: `${record} of the server is not on the device` })))
  }

  private report(findings: readonly Finding[]): void {
    for (const finding of findings) this.found.set(`${finding.harm} ${finding.text}`, finding)
  }
}

const hangs = () =>
  pause(LONGEST_LIFE, undefined, { ref: false }).then(() => Promise.reject(new Error('The device hangs')))

/** Tries until there is no trouble, else answers the last. */
async function tryUpTo(times: number, attempt: () => Promise<string | undefined>): Promise<string | undefined> {
  const trouble = await attempt()
  return trouble && times > 1 ? tryUpTo(times - 1, attempt) : trouble
}

/** Does it when it is called for the n-th time. */
function atCall(number: number, action: () => unknown): () => unknown {
  let left = number
  return () => --left === 0 && action()
}

/**
 * The end of one activity is the end of the browser, and so of the others. They must have ended before the next life
 * begins.
 */
async function untilOneEnds(browser: Browser, activities: readonly Promise<unknown>[]): Promise<void> {
  await browser.untilKilled(Promise.race(activities))
  await browser.kill()
  await Promise.allSettled(activities)
}
