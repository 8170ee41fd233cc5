import { setTimeout as pause } from 'node:timers/promises'
import type { EncounterDraft } from '../../app/common/records/encounter'
import { Dice } from '../../sandbox/server/hospital/seed'
import type { Window } from './browser'
import { compare, type Finding, type Recorded } from './comparison'
import { type Change, fillIn } from './consultation'
import { factsOfFile, noteOf, subjectOf } from './facts'

/** Milliseconds between opening a record and saving it, at most: pushes and downloads go on meanwhile. */
const THINKING = 150
const MOST_PATIENTS = 6

function changed(recorded: Recorded | undefined, changes: readonly Change[]): Recorded {
  const next = new Map(recorded)
  for (const { subject, change } of changes) {
    if (change === undefined) next.delete(subject)
    else next.set(subject, change)
  }
  return next
}

const renamed = (patientUuid: string, change: number): Change[] => [{ subject: subjectOf(patientUuid, 'name'), change }]

/**
 * Registers, edits and treats a few patients again and again, and remembers everything that the device has shown as
 * saved.
 */
export class Clinician {
  readonly recorded = new Map<string, Recorded>()
  saves = 0
  /** In milliseconds. */
  lastSaveTook = 0
  /** By patient, what the last save answered: a screen that stays open knows nothing of later pushes and downloads. */
  private readonly openScreens = new Map<string, EncounterDraft>()
  private lastPatient: string | undefined
  /** Finds out what became of a save that got no answer. */
  private checkOpenSave: ((window: Window) => Promise<void>) | undefined

  constructor(
    private readonly seed: number,
    knownPatients: readonly string[],
    private readonly report: (findings: readonly Finding[]) => void,
  ) {
    for (const uuid of knownPatients) this.recorded.set(uuid, new Map())
  }

  /**
   * A save that the end of the browser cut short may be there or not. If it is, it must be whole, and from now on it
   * counts as saved.
   */
  async resume(window: Window): Promise<void> {
    this.openScreens.clear()
    await this.checkOpenSave?.(window)
    this.checkOpenSave = undefined
  }

  /** `onSave` is called as the save begins. */
  async work(window: Window, onSave: () => void): Promise<void> {
    const change = ++this.saves
    const dice = new Dice(`save ${change}`, this.seed)
    if (dice.chance(0.15) && this.recorded.size < MOST_PATIENTS) return this.register(window, change, onSave)
    // Staying with a patient makes saves meet the posts of the same record.
    const patientUuid = this.lastPatient && dice.chance(0.6) ? this.lastPatient : dice.pick([...this.recorded.keys()])
    this.lastPatient = patientUuid
    this.report(await this.check(window, patientUuid))
    if (dice.chance(0.2))
      return this.save(patientUuid, renamed(patientUuid, change), onSave, () =>
        window.rename(patientUuid, noteOf(change)),
      )
    const shown = (dice.chance(0.6) && this.openScreens.get(patientUuid)) || (await window.openEncounter(patientUuid))
    const { draft, changes } = fillIn(shown, dice, change)
    await pause(dice.number(0, THINKING))
    return this.save(patientUuid, changes, onSave, async () => {
      this.openScreens.set(patientUuid, await window.saveEncounter(draft))
    })
  }

  /** Compares what the device shows of a patient with what was saved. */
  async check(window: Window, patientUuid: string, recorded = this.recorded.get(patientUuid)): Promise<Finding[]> {
    const { patient, encounters } = await window.fileOf(patientUuid)
    return compare(recorded ?? new Map(), factsOfFile(patient, encounters), 'the device')
  }

  private async register(window: Window, change: number, onSave: () => void): Promise<void> {
    const familyName = `Newcomer${change}th`
    const note = (uuid: string | undefined) =>
      void (uuid && this.recorded.set(uuid, changed(undefined, renamed(uuid, change))))
    this.checkOpenSave = async later => note(await later.findPatient(familyName))
    onSave()
    note(await window.register({ familyName, middleName: noteOf(change) }))
    this.checkOpenSave = undefined
  }

  private async save(
    patientUuid: string,
    changes: readonly Change[],
    onSave: () => void,
    write: () => Promise<void>,
  ): Promise<void> {
    const after = changed(this.recorded.get(patientUuid), changes)
    this.checkOpenSave = async later => {
      if ((await this.check(later, patientUuid, after)).length === 0) this.recorded.set(patientUuid, after)
    }
    onSave()
    const start = performance.now()
    await write()
    this.lastSaveTook = performance.now() - start
    this.recorded.set(patientUuid, after)
    this.checkOpenSave = undefined
  }
}
