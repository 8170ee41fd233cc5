import { setTimeout as pause } from 'node:timers/promises'
import type { EncounterDraft } from '../../app/common/records/encounter'
import { locationNamed } from '../../sandbox/server/hospital/locations'
import { Dice } from '../../sandbox/server/hospital/seed'
import type { Browser, Window } from './browser'
import { type Choices, fillIn, ofFirstWindow, ofSecondWindow } from './consultation'
import { fullNoteOf, newcomerOf } from './facts'
import { type Ledger, renamed } from './ledger'
import { partsOf } from './parts'
import { tryUpTo } from './tryUpTo'
import type { Staff, Way } from './way'

/** Milliseconds between opening a record and saving it, at most: pushes and downloads go on meanwhile. */
const THINKING = 150
const MOST_PATIENTS = 6
const FILLING_RUNS = 30

/** Treats a few patients again and again in one window, by calling the services as the screens do. */
export class Treatment {
  /** By patient, what the last save answered: a screen that stays open knows nothing of later pushes and downloads. */
  private readonly openScreens = new Map<string, EncounterDraft>()
  private lastPatient: string | undefined

  constructor(
    private readonly seed: number,
    private readonly ledger: Ledger,
    private readonly choices: Choices,
  ) {}

  async work(window: Window): Promise<void> {
    const { ledger } = this
    const dice = new Dice(`save ${ledger.counts.saves + 1}`, this.seed)
    // Staying with a patient makes saves meet the posts of the same record.
    const patientUuid = this.lastPatient && dice.chance(0.6) ? this.lastPatient : dice.pick([...ledger.recorded.keys()])
    this.lastPatient = patientUuid
    await ledger.checkDevice(window, patientUuid)
    const shown = (dice.chance(0.6) && this.openScreens.get(patientUuid)) || (await window.openEncounter(patientUuid))
    const { draft, changes } = fillIn(shown, dice, ledger.numberFor(patientUuid), this.choices)
    await pause(dice.number(0, THINKING))
    return ledger.save(patientUuid, changes, async () => {
      this.openScreens.set(patientUuid, await window.saveEncounter(draft, shown))
    })
  }
}

/** Registers, edits and treats patients. */
class Clinician implements Staff {
  private treatments: readonly Treatment[] = []

  constructor(
    private readonly platform: 'android' | 'chrome-app',
    private readonly seed: number,
    private readonly ledger: Ledger,
  ) {}

  async open(browser: Browser, clockAhead: number): Promise<Window> {
    const { ledger, platform, seed } = this
    this.treatments = [ofFirstWindow, ofSecondWindow].map(choices => new Treatment(seed, ledger, choices))
    const window = await browser.openWindow()
    const location = locationNamed('OPD') ?? { uuid: '' }
    await window.logIn({ username: 'doctor', password: 'Doctor123', location, clockAhead, platform })
    const trouble = await tryUpTo(FILLING_RUNS, () => window.fill())
    if (trouble) throw new Error(`The first synchronisation never ends: ${trouble}`)
    return window
  }

  async work(window: Window): Promise<void> {
    const { ledger } = this
    const dice = new Dice(`turn ${ledger.counts.saves + 1}`, this.seed)
    if (dice.chance(0.15) && ledger.recorded.size < MOST_PATIENTS) return this.register(window)
    if (dice.chance(0.2)) return this.edit(window, dice.pick([...ledger.recorded.keys()]))
    await this.treatments[0]?.work(window)
  }

  async workBeside(window: Window): Promise<void> {
    await this.treatments[1]?.work(window)
  }

  private async register(window: Window): Promise<void> {
    const change = this.ledger.numberFor()
    const familyName = newcomerOf(change)
    const form = { familyName, middleName: fullNoteOf(change), ...partsOf.name(change) }
    await this.ledger.register(change, familyName, () => window.register(form))
  }

  private async edit(window: Window, patientUuid: string): Promise<void> {
    const change = this.ledger.numberFor(patientUuid)
    await this.ledger.checkDevice(window, patientUuid)
    const form = { middleName: fullNoteOf(change), ...partsOf.name(change) }
    await this.ledger.save(patientUuid, [renamed(patientUuid, change)], () => window.edit(patientUuid, form))
  }
}

export const throughServices = (isTablet: boolean): Way => ({
  isTablet,
  served: {},
  keepsOwnTime: false,
  mostTurnsInALife: 40,
  killedBetween: [6, 24],
  betweenRuns: 200,
  staff: (seed, ledger) => new Clinician(isTablet ? 'android' : 'chrome-app', seed, ledger),
})
