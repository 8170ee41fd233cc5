import type { Window } from './browser'
import { compare, type Finding, type Recorded } from './comparison'
import { type Fact, factsOfFile, subjectOf } from './facts'
import type { PatientFile } from './page/device'
import type { Story } from './story'

/** One thing changed on the screen: recorded or corrected under a number, or taken back. */
export interface Change {
  readonly subject: string
  readonly change: number | undefined
}

/** A save that has got no answer yet. */
interface OpenSave {
  readonly changes: readonly Change[]
  /** Finds out what became of it. */
  settle(window: Window): Promise<void>
}

/** The numbers of changes begin where they pass for a pulse, a height or a weight. */
const LOWEST_NUMBER = 21

function changed(recorded: Recorded | undefined, changes: readonly Change[]): Recorded {
  const next = new Map(recorded)
  for (const { subject, change } of changes) {
    if (change === undefined) next.delete(subject)
    else next.set(subject, change)
  }
  return next
}

export const renamed = (patientUuid: string, change: number): Change => ({
  subject: subjectOf(patientUuid, 'name'),
  change,
})

/** Remembers everything that the device has shown as saved, and what was found to differ from it. */
export class Ledger {
  readonly recorded = new Map<string, Recorded>()
  /** The family names of those who were registered on the device. */
  readonly newcomers = new Map<string, string>()
  readonly counts = { saves: 0, 'saves cut short': 0 }
  /** In milliseconds. */
  lastSaveTook = 0
  /** Hears of each save as it begins. */
  onSave: (() => unknown) | undefined
  private nextNumber = LOWEST_NUMBER
  private readonly enteredFor = new Map<number, string>()
  private readonly found = new Map<string, Finding>()
  private readonly openSaves = new Set<OpenSave>()
  /** Those of them that will get no answer any more. */
  private readonly cutShort = new Set<OpenSave>()

  /** `past` names the encounters that the known patients had before. */
  constructor(
    knownPatients: readonly string[],
    private readonly past: ReadonlySet<string>,
    private readonly story: Story,
  ) {
    for (const uuid of knownPatients) this.recorded.set(uuid, new Map())
  }

  get findings(): readonly Finding[] {
    return [...this.found.values()]
  }

  report(findings: readonly Finding[]): void {
    for (const finding of findings) {
      this.found.set(`${finding.harm} ${finding.text}`, finding)
      this.story.tell(`${finding.harm} - ${finding.text}`)
    }
  }

  /** The number for what is entered next; without a patient for one who is yet to be registered. */
  numberFor(patientUuid?: string): number {
    if (patientUuid) this.enteredFor.set(this.nextNumber, patientUuid)
    return this.nextNumber++
  }

  /**
   * A save that was cut short may be there or not. If it is, it must be whole, and from now on it counts as saved. All
   * earlier ones must be there.
   */
  async resume(window: Window): Promise<void> {
    for (const open of this.cutShort) {
      await open.settle(window)
      this.openSaves.delete(open)
      this.cutShort.delete(open)
      this.counts['saves cut short']++
    }
    for (const uuid of this.recorded.keys()) await this.checkDevice(window, uuid)
  }

  /** The browser has ended, and answers none of its saves any more. */
  cutAllShort(): void {
    for (const open of this.openSaves) this.cutShort.add(open)
  }

  /** `write` answers whom the device has confirmed. */
  async register(change: number, familyName: string, write: () => Promise<string | undefined>): Promise<string> {
    const note = (uuid: string) => {
      this.enteredFor.set(change, uuid)
      this.newcomers.set(uuid, familyName)
      this.recorded.set(uuid, changed(undefined, [renamed(uuid, change)]))
      return uuid
    }
    const settle = async (later: Window) => {
      const found = await later.findPatient(familyName)
      if (found) note(found)
    }
    const uuid = await this.attempt(write, { changes: [], settle })
    if (!uuid) throw new Error(`${familyName} was not registered`)
    return note(uuid)
  }

  /** `write` ends as soon as the device has confirmed the save. */
  async save(patientUuid: string, changes: readonly Change[], write: () => Promise<unknown>): Promise<void> {
    const note = () => this.recorded.set(patientUuid, changed(this.recorded.get(patientUuid), changes))
    const own = new Set(changes.map(({ subject }) => subject))
    const settle = async (later: Window) => {
      const facts = this.factsOf(await later.fileOf(patientUuid)).filter(({ subject }) => own.has(subject))
      if (this.compare(changed(undefined, changes), facts, 'the device').length === 0) note()
    }
    await this.attempt(write, { changes, settle })
    note()
  }

  /** What another window is saving meanwhile may be there or not. */
  async checkDevice(window: Window, patientUuid: string): Promise<void> {
    const [before, openBefore] = [this.recorded.get(patientUuid), this.beingSaved]
    const facts = this.factsOf(await window.fileOf(patientUuid))
    const [after, openAfter] = [this.recorded.get(patientUuid), this.beingSaved]
    const isSure = (subject: string) =>
      before?.get(subject) === after?.get(subject) && !openBefore.has(subject) && !openAfter.has(subject)
    const recorded = new Map([...(after ?? [])].filter(([subject]) => isSure(subject)))
    const sure = facts.filter(({ subject }) => isSure(subject))
    this.report(this.compare(recorded, sure, 'the device'))
  }

  private get beingSaved(): ReadonlySet<string> {
    return new Set([...this.openSaves].flatMap(({ changes }) => changes.map(({ subject }) => subject)))
  }

  checkFile(recorded: Recorded, file: PatientFile, place: string): void {
    this.report(this.compare(recorded, this.factsOf(file), place))
  }

  /** Compares the numbers that a screen shows for one subject with what was saved. */
  checkShown(patientUuid: string, subject: string, shown: readonly number[]): void {
    const recorded = changed(undefined, [{ subject, change: this.recorded.get(patientUuid)?.get(subject) }])
    const facts = shown.map(change => ({ subject, change }))
    this.report(this.compare(recorded, facts, 'the screen'))
  }

  private async attempt<T>(write: () => Promise<T>, open: OpenSave): Promise<T> {
    this.openSaves.add(open)
    this.counts.saves++
    const name = `save ${this.counts.saves}`
    this.story.tell(`${name}: ${open.changes.map(({ subject, change }) => `${subject} ${change}`).join(', ')}`)
    this.onSave?.()
    const start = performance.now()
    const answer = await write().catch(failure => {
      if (this.openSaves.has(open)) this.cutShort.add(open)
      this.story.tell(`${name} is cut short`)
      throw failure
    })
    this.lastSaveTook = performance.now() - start
    this.openSaves.delete(open)
    this.story.tell(`${name} is confirmed`)
    return answer
  }

  /** Without those that were there before. */
  begunOf(encounters: PatientFile['encounters']): PatientFile['encounters'] {
    return encounters.filter(({ encounterUuid }) => !this.past.has(encounterUuid))
  }

  private factsOf({ patient, encounters }: PatientFile): Fact[] {
    return factsOfFile(patient, this.begunOf(encounters))
  }

  private compare(recorded: Recorded, facts: readonly Fact[], place: string): Finding[] {
    return compare(recorded, facts, place, this.enteredFor)
  }
}
