import type { Page } from '@playwright/test'
import type { Hospital } from '../../../sandbox/server/hospital/hospital'
import type { Dice } from '../../../sandbox/server/hospital/seed'
import { subjectOf } from '../facts'
import type { Change, Ledger } from '../ledger'
import type { Entry } from './entries'

const TAKEN_BACK = 0.3

/** A few patients one after another on one page, from the launcher and back to it. */
export class Turn {
  constructor(
    readonly page: Page,
    readonly dice: Dice,
    readonly ledger: Ledger,
    private readonly hospital: Hospital,
  ) {}

  patientOtherThan(uuid: string | undefined): string {
    return this.dice.pick([...this.ledger.recorded.keys()].filter(other => other !== uuid))
  }

  /** What finds nobody else: the number of a known patient, the name of one who may have no number yet. */
  searchFor(uuid: string): { readonly by: 'Name' | 'Patient ID'; readonly text: string } {
    const name = this.ledger.newcomers.get(uuid)
    if (name) return { by: 'Name', text: name }
    return { by: 'Patient ID', text: this.hospital.population.find(uuid)?.identifier ?? '' }
  }

  /** Sees that each shows what was saved last, and then records, corrects or takes it back. Nothing is saved yet. */
  async enter(patientUuid: string, entries: (change: number) => readonly Entry[]): Promise<Change[]> {
    const { dice, ledger, page } = this
    const change = ledger.numberFor(patientUuid)
    const changes: Change[] = []
    for (const entry of entries(change)) {
      const subject = subjectOf(patientUuid, ...entry.about)
      await entry.reach?.(page)
      const shown = await entry.read(page)
      ledger.checkShown(patientUuid, subject, shown)
      const isThere = shown.length > 0
      const isTakenBack = dice.chance(TAKEN_BACK) || (await entry.isFixed?.(page))
      const takeBack = isThere && isTakenBack ? entry.takeBack : undefined
      await (takeBack ? takeBack(page) : entry.write(page, change, isThere))
      changes.push({ subject, change: takeBack ? undefined : change })
    }
    return changes
  }

  /** The save counts from the moment at which the screen says "Saved", whatever it goes on to do. */
  async save(patientUuid: string, changes: readonly Change[], press: () => Promise<void>): Promise<void> {
    const watch = await this.page.evaluateHandle(watchForSaved)
    await this.ledger.save(patientUuid, changes, async () => {
      await press()
      await this.page.waitForFunction(({ isSaid }) => isSaid, watch, { polling: 10 })
    })
  }
}

/** Runs in the page. The word of the save before may still stand: then it counts once the screen's content is made anew. */
function watchForSaved() {
  const latest = '.messages .good li:last-child'
  const [wordBefore, screenBefore] = [document.querySelector(latest), document.querySelector('main > *')]
  const watch = { isSaid: false }
  const observer = new MutationObserver(() => {
    const word = document.querySelector(latest)
    watch.isSaid = word?.textContent === 'Saved' && (word !== wordBefore || !screenBefore?.isConnected)
    if (watch.isSaid) observer.disconnect()
  })
  observer.observe(document.body, { childList: true, subtree: true })
  return watch
}
