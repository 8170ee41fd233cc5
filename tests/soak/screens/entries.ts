/** What can be entered on the screens, and how each is read back. */
import type { Locator, Page } from '@playwright/test'
import { conceptUuid } from '../../../sandbox/server/hospital/dictionary'
import { addFreeTextDiagnosis, addTemplate, openBoard, openTemplate } from '../../consultation/steps'
import { press } from '../../roles'
import { addFreeText, history, reviseDose, savedLine } from '../../treatment/steps'
import { changesIn, type Kind, noteOf } from '../facts'

/**
 * Turn.enter drives an entry in a fixed order: reach, read, a check of what was read against the
 * ledger, then either takeBack or write. Nothing here saves, so what is written counts only after
 * the turn's own save.
 */
export interface Entry {
  /**
   * Spread after the patient's uuid into subjectOf, so two entries with the same pair would count
   * as one subject in the ledger.
   */
  readonly about: readonly [kind: Kind, what?: string]
  /**
   * Left out where the field already stands on the screen that the turn is at.
   */
  reach?(page: Page): Promise<void>
  /** The changes that the screen shows of it. */
  read(page: Page): Promise<number[]>
  /**
   * `isThere` tells whether read found any change just before; tests and drugs need it to choose
   * between a new order and a correction.
   */
  write(page: Page, change: number, isThere: boolean): Promise<void>
  /**
   * Without it the entry is written even when the dice choose to take it back.
   */
  readonly takeBack?: (page: Page) => Promise<void>
  /** It can no longer be corrected, only taken back. */
  isFixed?(page: Page): Promise<boolean>
}

/**
 * Text goes in through `textOf` and comes back through changesIn, so the two must agree on how a
 * change number looks.
 */
const inField = (field: (page: Page) => Locator, textOf: (change: number) => string) => ({
  read: async (page: Page) => changesIn(await field(page).inputValue()),
  write: (page: Page, change: number) => field(page).fill(textOf(change)),
  takeBack: (page: Page) => field(page).clear(),
})

const named = (name: string) => (page: Page) => page.getByRole('main').getByRole('textbox', { name }).first()

/**
 * The change number itself is the value: change 7 enters "7", and a later read must find 7 again.
 */
const value = (name: string, reach?: Entry['reach']): Entry => ({
  about: ['observation', conceptUuid(name)],
  reach,
  ...inField(named(name), String),
})

/**
 * The spread comes first, so that undefined replaces the entry's own takeBack.
 */
const required = (entry: Entry): Entry => ({ ...entry, takeBack: undefined })

/**
 * Counting doesn't wait, so the panel has to be there first; otherwise a template that is already
 * listed would be added instead of opened.
 */
const inTemplate = (label: string) => async (page: Page) => {
  await openBoard(page, 'Observations')
  const panel = page.locator('.template-panel > nav')
  await panel.waitFor()
  await ((await panel.getByRole('button', { name: label }).count()) ? openTemplate : addTemplate)(page, label)
}

export const middleName = required({ about: ['name'], ...inField(page => page.locator('#middleName'), noteOf) })

/** One of the visit's template, and one of the form that the consultation has too. */
export const requiredAtDesk = ['Registration Fee', 'Pulse'].map(name => required(value(name)))
export const height = value('Height')

/** One of a template, one of a form, and the notes. */
export const values: readonly Entry[] = [
  value('Weight', inTemplate('Nutrition')),
  required(value('Pulse', inTemplate('Triage'))),
  {
    about: ['observation', conceptUuid('Consultation Note')],
    reach: page => openBoard(page, 'Consultation'),
    ...inField(named('Consultation Notes'), noteOf),
  },
]

/** Each is a new one. The window without screens corrects its own and takes them back. */
export const diagnosis = (change: number): Entry => ({
  about: ['diagnosis', noteOf(change)],
  reach: page => openBoard(page, 'Diagnosis'),
  // Nothing is ever shown as there, so a turn always writes a new diagnosis and never looks for a
  // takeBack.
  read: async () => [],
  write: page => addFreeTextDiagnosis(page, noteOf(change)),
})

/**
 * The button that removes a test is the sign that it is ordered; its change number stands in the
 * notes.
 */
function test(name: string): Entry {
  const remove = (page: Page) => page.getByRole('button', { name: `Remove ${name}`, exact: true })
  // Opens the notes, looks or writes, and leaves the dialog before it answers, so that the next
  // step finds the screen uncovered. Only a write leaves by "OK".
  async function inNotes<T>(page: Page, look: (field: Locator) => Promise<T>, leaveBy = 'Close'): Promise<T> {
    await press(page, `Notes for ${name}`)
    const seen = await look(page.getByRole('dialog').getByRole('textbox'))
    await press(page.getByRole('dialog'), leaveBy)
    return seen
  }
  return {
    about: ['test', conceptUuid(name)],
    async reach(page) {
      await openBoard(page, 'Orders')
      await page.locator('.picked').waitFor()
    },
    // The notes are opened only for an ordered test; otherwise the answer is empty.
    read: async page => ((await remove(page).count()) ? changesIn(await inNotes(page, note => note.inputValue())) : []),
    isFixed: async page => (await remove(page).count()) > 0 && inNotes(page, note => note.isDisabled()),
    async write(page, change, isThere) {
      // A test must be ordered before it can have notes; pressing its name again when it is there
      // is avoided.
      if (!isThere) await press(page, name)
      await inNotes(page, note => note.fill(noteOf(change)), 'OK')
    },
    takeBack: page => remove(page).click(),
  }
}

export const tests = ['Bilirubin', 'Haemoglobin'].map(test)

function drug(name: string): Entry {
  // Stopped lines stay in the history, and would otherwise be read as doses that still hold.
  const running = (page: Page) => savedLine(page, name).filter({ hasNot: page.locator('.stopped') })
  return {
    about: ['drug', name],
    async reach(page) {
      await openBoard(page, 'Medication')
      await history(page).waitFor()
    },
    // The description is expected to begin with the dose, which is the change number: "7 ..." is
    // read as 7. Several running lines give several numbers.
    read: async page =>
      (await running(page).locator('.drug-description').allTextContents()).map(text => Number.parseFloat(text)),
    write: (page, dose, isThere) =>
      isThere ? reviseDose(page, running(page), String(dose)) : addFreeText(page, name, String(dose)),
    takeBack: page => press(running(page), 'Stop'),
  }
}

export const drugs = ['Ginger tea', 'Honey'].map(drug)
