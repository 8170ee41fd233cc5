/** What the clerk and the doctor do with the woman of the journey, and what everybody reads afterwards. */
import { expect, type Page } from '@playwright/test'
import { openTab } from '../clinicalSteps'
import {
  addFreeTextDiagnosis,
  addTemplate,
  backToDashboard,
  openBoard,
  openConsultation,
  save,
} from '../consultation/steps'
import { control, pressPrint } from '../displays/steps'
import * as desk from '../registration/steps'
import { press } from '../roles'
import { addFreeText, reviseDose, savedLine } from '../treatment/steps'
import { expectPrinted, expectShown, provokeMessages } from './asTyped'
import type { Desk } from './device'
import { fullName, typed } from './typed'

/**
 * Limited to the main part of the page. The name may be a part of the label, so "Weight" also
 * finds a label with a unit behind it.
 */
const field = (page: Page, name: string) => page.getByRole('main').getByRole('textbox', { name })

export async function register(page: Page) {
  await desk.openNewPatient(page)
  await press(page, 'Take a photo')
  // The width stays 0 until the camera delivers its first picture; a photo clicked before that
  // would have nothing to show.
  await expect(page.locator('video')).not.toHaveJSProperty('videoWidth', 0)
  await press(page, 'Click Photo')
  await press(page, 'Confirm Photo')
  await page.locator('#givenName').fill(typed.givenName)
  await page.locator('#familyName').fill(typed.familyName)
  await page.getByLabel('Gender').selectOption('Female')
  await page.getByLabel('Years').fill('34')
  // Far from her birthday: the server's day is not always the device's.
  await page.getByLabel('Months').fill('6')
  // A village of the list brings its block and district; her own hamlet is in no list.
  await page.locator('#cityVillage').fill('Banj')
  await page.getByRole('option', { name: 'Banjkot, Rampur' }).click()
  // Only the village is overwritten. The block that came with Banjkot has to stay, and printCard
  // looks for "Rampur" on the paper.
  await page.locator('#cityVillage').fill(typed.village)
  await page.getByLabel("Father's or husband's name").fill(typed.fatherName)
  await desk.save(page)
  // The number appears once she is saved, and recordVisit relies on that.
  await expect(page.locator('#patientIdentifierValue')).toBeVisible()
}

export async function recordVisit(page: Page) {
  await page.getByRole('button', { name: 'Save and enter visit details' }).click()
  await expectShown(page.getByRole('main'), fullName)
  await expect(page.getByRole('textbox', { name: 'Pulse' })).toBeVisible()
  // An untouched form must not complain yet; the marks may come only with the first attempt to
  // save.
  await expect(page.getByText('Must be filled in')).toHaveCount(0)
  // Saved with the required fields still empty, on purpose: this attempt has to be refused, and
  // its message is closed before the values are filled in.
  await desk.save(page)
  await expect(page.getByText('Must be filled in')).not.toHaveCount(0)
  await press(page, 'OK')
  await page.getByRole('textbox', { name: 'Registration Fee' }).fill('10')
  await page.getByRole('textbox', { name: 'Pulse' }).fill('72')
  await desk.save(page)
  // The section is read after the second saving, so the 72 there comes from the record and not
  // from the input.
  await expect(page.locator('.visit-section', { hasText: 'Latest values' })).toContainText('72')
}

export async function printCard({ page, nextSheet }: Desk) {
  await desk.print(page, 'Print the card')
  const sheet = await nextSheet()
  expectPrinted(sheet, fullName, typed.fatherName, typed.village, 'Rampur')
  expect(sheet.pictures.portrait).toBeGreaterThan(0)
}

export async function consult(page: Page) {
  await openConsultation(page)
  await field(page, 'Pulse').fill('88')
  await addTemplate(page, 'Triage')
  // The second pulse belongs to the added template. Both are kept, and expectOnceAtServer counts
  // on finding 88 twice.
  await field(page, 'Pulse').fill('88')
  await field(page, 'Weight').fill('52')
  await openBoard(page, 'Diagnosis')
  await addFreeTextDiagnosis(page, typed.diagnosis)
  await openBoard(page, 'Orders')
  await press(page, 'Bilirubin')
  await openBoard(page, 'Consultation')
  await field(page, 'Consultation Notes').fill(typed.note)
  await openBoard(page, 'Medication')
  // Both drugs get the same dose here, so that after correctDose a difference between them can
  // come from the revision alone.
  for (const drug of [typed.drug, 'Honey']) await addFreeText(page, drug)
  // One saving for all boards: the server is later expected to hold a single encounter of the
  // doctor's.
  await save(page)
}

export async function correctDose(page: Page) {
  // Comes before the revision and leaves the saved line unchanged, though a second order and a
  // stop were begun on it.
  await provokeMessages(page)
  await reviseDose(page, savedLine(page, typed.drug), '2')
  await save(page)
  await expect(savedLine(page, typed.drug)).toContainText('2 Tablet(s), Twice a day')
  await backToDashboard(page)
}

export async function printPrescription({ page, nextSheet }: Desk) {
  await openTab(page, 'Prescription')
  // Waits until both drugs are listed, so that the print is not taken from a half-drawn tab.
  await expect(page.locator('.custom-section').getByRole('rowheader')).toHaveCount(2)
  await pressPrint(page, 'Print the prescription')
  const sheet = await nextSheet()
  const { text } = sheet
  // A text that occurs once cuts the whole into two parts. One part would mean that it is missing,
  // three that it is printed twice. The whole text is given as the message for a failure.
  for (const once of [typed.drug, 'Honey', '2 Tablet(s)', '1 Tablet(s)']) expect(text.split(once), text).toHaveLength(2)
  expectPrinted(sheet, fullName, typed.village)
}

/** Her dashboard: everything as it was typed, and once. */
export async function expectDashboard(page: Page, { unsent }: { readonly unsent: number }) {
  await expect(page.getByRole('banner')).toContainText(fullName)
  await expect(page.getByRole('banner')).toContainText('Female · 34 years')
  // A picture that failed to load has a natural width of 0, so this also proves that the photo has
  // arrived on this client.
  await expect(page.getByRole('banner').locator('img')).toHaveJSProperty('naturalWidth', 180)
  for (const value of ['88 /min', '52 kg']) await expect(control(page, 'Vitals')).toContainText(value)
  await expect(control(page, 'Diagnoses').getByText(typed.diagnosis)).toHaveCount(1)
  // Each dose is looked for in the row of its own drug: 2 tablets for the corrected one, 1 for the
  // honey. Exchanged doses would otherwise go unnoticed.
  for (const [drug, dose] of Object.entries({ [typed.drug]: '2 Tablet(s)', Honey: '1 Tablet(s)' }))
    await expect(control(page, 'Treatments').getByRole('row').filter({ hasText: drug })).toContainText(dose)
  // The exact number matters: 3 before anything is sent and 0 after. A mark left over after
  // sending is as wrong as a missing one.
  await expect(page.getByRole('main').getByText('Not sent yet', { exact: true })).toHaveCount(unsent)
  await expectShown(page.getByRole('main'), fullName, typed.fatherName, typed.village)
  // With unsent records the control must say that something is missing here; with 0 the other text
  // is expected.
  await expect(control(page, 'Visits')).toContainText(unsent ? 'has not sent yet is missing here' : '★')
  // She has none.
  await expect(page.getByRole('banner')).not.toContainText('Phone')
}

/** The doctor's own encounter is still open to him, with what no dashboard shows. */
export async function expectConsultation(page: Page) {
  // Nothing is saved here, so this may be called on several clients without changing the record.
  await openConsultation(page)
  await openBoard(page, 'Orders')
  await expect(page.getByRole('button', { name: 'Remove Bilirubin' })).toHaveCount(1)
  await openBoard(page, 'Consultation')
  // Compares the whole value, so nothing may be added to the note, cut from it or escaped in it.
  await expect(field(page, 'Consultation Notes')).toHaveValue(typed.note)
  await expectShown(page.locator('body'), fullName, typed.diagnosis, typed.drug)
}
