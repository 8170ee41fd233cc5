/** Everywhere else that the woman's awkward texts appear: searches, dialogs, messages, visits, programs and prints. */
import { expect, type Locator, type Page } from '@playwright/test'
import { openPatient } from '../clinicalSteps'
import { backToDashboard, pressSave } from '../consultation/steps'
import { control, pressPrint } from '../displays/steps'
import { accessFindings } from '../everyState/findings'
import type { Sheet } from '../printer'
import * as desk from '../registration/steps'
import { press } from '../roles'
import { addFreeText, form, savedLine } from '../treatment/steps'
import type { Desk } from './device'
import { fullName, RIGHT_TO_LEFT, typed } from './typed'

/**
 * A textarea goes with its content, and a quoted attribute value may hold a ">" without ending its
 * tag too early. The closing bdi tag alone is spared, because LOOSE_END looks for it behind the
 * letters.
 */
const OTHER_TAGS = /<textarea.*?<\/textarea>|<(?!\/bdi>)(?:"[^"]*"|[^">])*>/gs
/**
 * The letters are loose unless a closing bdi tag or the character U+2069 follows them directly. Up
 * to 60 characters before and 30 behind are taken along, so that a failed expectation shows where
 * they stand.
 */
const LOOSE_END = new RegExp(`.{0,60}${RIGHT_TO_LEFT}(?!</bdi>|\u2069).{0,30}`, 'gs')

/** Right-to-left letters that are not closed off take the numbers behind them to their other side. */
const looseEnds = (markup: string) => markup.replace(OTHER_TAGS, '').match(LOOSE_END) ?? []

/**
 * The texts are waited for, but the markup is read once and not tried again. It therefore comes
 * last, when the place is known to be drawn.
 */
export async function expectShown(place: Locator, ...texts: string[]) {
  for (const text of texts) await expect(place).toContainText(text)
  expect(looseEnds(await place.innerHTML())).toEqual([])
}

export function expectPrinted({ text, markup }: Sheet, ...texts: string[]) {
  for (const part of texts) expect(text).toContain(part)
  expect(looseEnds(markup)).toEqual([])
}

/**
 * Leaves no dialog behind: the next one is found by the same role, and two at once would make the
 * locator ambiguous.
 */
async function expectDialog(page: Page, ...texts: string[]) {
  const dialog = page.getByRole('dialog')
  await expectShown(dialog, ...texts)
  // Must run before Escape, while the dialog is still part of the page.
  expect(await accessFindings(page)).toEqual([])
  await page.keyboard.press('Escape')
  await expect(dialog).toHaveCount(0)
}

/** Each finds her alone. Were "_" a sign for any letter, everybody would be listed. */
const PIECES = ['_', `"it's"`, '</b>', '{{7*7}}', '</i>%', RIGHT_TO_LEFT]

export async function findAtDesk(page: Page) {
  await page.getByRole('link', { name: 'Search' }).click()
  // Eleven searches: seven by name (the whole name and six pieces), two by village and two by
  // phone. The village and phone texts must match as they were typed, too.
  const searches = { Name: [fullName, ...PIECES], Village: [typed.village, '_'], Phone: [typed.fatherName, '_'] }
  for (const [label, texts] of Object.entries(searches))
    for (const text of texts) {
      // Empties the list between two searches. All of them show the same woman, so the rows of the
      // search before would otherwise pass for the answer to this one.
      await desk.search(page, label, 'nobody')
      await expect(page.getByRole('row')).toHaveCount(0)
      await expect(page.locator('.search-results .load-note[data-state=empty]')).toBeVisible()
      await desk.search(page, label, text)
      await expectShown(page.getByRole('table'), fullName, typed.village)
      // Two rows are the heading and hers. A third would mean that a piece was read as a pattern.
      await expect(page.getByRole('row'), `${label}: ${text}`).toHaveCount(2)
    }
  // The family name is no ID, so the answer repeats it in a sentence. U+2068 opens the isolation
  // before it, and expectShown demands that it is closed again behind the last letters.
  await desk.search(page, 'Patient ID', typed.familyName)
  await expectShown(page.locator('.search-results'), `has the ID \u2068${typed.familyName}`)
}

export async function findInList(page: Page) {
  for (const text of [fullName, ...PIECES]) {
    // The round before ended at a patient, so the list has to be opened again before its search
    // field can be waited for.
    await page.locator('#patients-link').click()
    await page.locator('#patientIdentifier').waitFor()
    await openPatient(page, fullName, text)
  }
}

export async function printCards({ page, nextSheet }: Desk) {
  for (const option of ['Print the card with a barcode', 'Print the card in Hindi', 'Print the visit paper']) {
    await desk.print(page, option)
    expectPrinted(await nextSheet(), fullName, typed.village)
  }
}

/** What the medication board says of her drug, when it is ordered twice or stopped without a day. */
export async function provokeMessages(page: Page) {
  // The drug must already be saved by consult: ordering it once more is what brings up the dialog.
  await addFreeText(page, typed.drug)
  await expectDialog(page, `${typed.drug} from`)
  await press(form(page), 'Clear')
  const line = savedLine(page, typed.drug)
  await press(line, 'Stop')
  // A stop without a day is not accepted, and the message has to name the drug as it was typed.
  await line.getByLabel('Stop Date').clear()
  await pressSave(page)
  await expectShown(page.locator('.messages'), typed.drug)
  await press(page.locator('.messages'), 'OK')
  // Takes the stop back, since correctDose goes on to revise this same line.
  await press(line, 'Undo')
  await expectShown(page.locator('body'), fullName, typed.drug)
}

/** From her dashboard, after another patient's was open. */
export async function openDialogs(page: Page) {
  const dialogs = {
    Diagnoses: [typed.diagnosis],
    Treatments: [typed.drug],
    'Patient panel': [fullName, typed.village],
    'Another patient': [fullName],
  }
  for (const [button, texts] of Object.entries(dialogs)) {
    await press(page, button)
    await expectDialog(page, ...texts)
  }
}

export async function printSummary({ page, nextSheet }: Desk) {
  await pressPrint(page, 'Print the summary')
  const sheet = await nextSheet()
  expectPrinted(sheet, fullName, typed.village, typed.fatherName, typed.diagnosis, typed.drug)
  // The foot of the page is a string in the style sheet and not part of the printed text. If it is
  // missing, the empty string fails the next expectation.
  const foot = /@bottom-left \{ content: "(.*?)"/.exec(sheet.markup)?.[1] ?? ''
  // Undoes the style sheet's escapes, a backslash with a hexadecimal code and a space: "\3c "
  // gives 60, which is "<".
  expect(foot.replace(/\\(\w+) /g, (_, code) => String.fromCodePoint(Number.parseInt(code, 16)))).toContain(fullName)
}

export async function openVisit({ page, nextSheet }: Desk) {
  await control(page, 'Visits').getByRole('cell').getByRole('button').click()
  await expect(page).toHaveURL(/\/visit\//)
  const texts = [fullName, typed.village, typed.diagnosis, typed.drug]
  await expect(page.getByRole('button', { name: 'Previous visit' })).toBeVisible()
  await expectShown(page.locator('body'), ...texts)
  await press(page, 'Print')
  expectPrinted(await nextSheet(), ...texts)
  await backToDashboard(page)
}

export async function enrol(page: Page) {
  await press(page, 'Programs')
  await press(page, 'Enrol in a program')
  await page.getByLabel('Program:').selectOption('Nutrition Support')
  await page.getByLabel('Start date:').fill('2024-10-01')
  await page.getByLabel('Case worker').fill(typed.fatherName)
  await press(page, 'Enrol')
  await expectShown(page.getByRole('main'), fullName, typed.village, typed.fatherName)
  await backToDashboard(page)
  // The case worker's name is checked a second time, since the dashboard draws it in a place of
  // its own.
  await expectShown(control(page, 'Programs'), typed.fatherName)
}

export async function printLatestPrescription({ page, nextSheet }: Desk) {
  const dashboard = page.url()
  // This address prints by itself: no button is pressed before the sheet is awaited.
  await page.goto(dashboard.replace(/\/dashboard.*/, '/latest-prescription-print'))
  expectPrinted(await nextSheet(), fullName, typed.village, typed.drug)
  // Addresses that differ only behind a "#" do not load the page anew. The empty page in between
  // makes sure that the dashboard starts afresh.
  await page.goto('about:blank')
  await page.goto(dashboard)
}
