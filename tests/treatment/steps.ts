/** What a doctor does again and again on a medication tab. */

import type { Locator, Page } from '@playwright/test'
import { expect } from '../expect'
import { press } from '../roles'

export const form = (page: Page) => page.getByRole('region', { name: 'Order Drug' })
/**
 * `exact` keeps a label that merely contains "Dose" from matching too, and `.input` narrows the
 * match to elements of that class.
 */
export const field = (page: Page, label: string) =>
  form(page).getByLabel(label, { exact: true }).and(page.locator('.input'))

export const newLines = (page: Page) => page.locator('#new-drug-orders').getByRole('listitem')
export const history = (page: Page) => page.getByRole('region', { name: 'Prescriptions so far' })
export const savedLine = (page: Page, drug: string) => history(page).getByRole('listitem').filter({ hasText: drug })

/**
 * `offer` is for when the option to pick reads differently from what is typed. Names match by
 * substring, so several options may fit, and the first is taken.
 */
export async function chooseDrug(page: Page, typed: string, offer = typed) {
  await field(page, 'Drug Name').fill(typed)
  await page.getByRole('listbox').getByRole('option', { name: offer }).first().click()
}

/**
 * Takes the name just as typed, through the form's Accept button, and picks nothing from the list.
 */
export async function acceptDrug(page: Page, name: string) {
  await field(page, 'Drug Name').fill(name)
  await press(form(page), 'Accept')
}

/** So many tablets twice a day. */
export async function fillInDose(page: Page, dose: string, days: string) {
  await field(page, 'Dose').fill(dose)
  await page.locator('#treatment-doseUnits').selectOption('Tablet(s)')
  await field(page, 'Frequency').selectOption('Twice a day')
  await field(page, 'Duration').fill(days)
}

export const pressAdd = (page: Page) => press(form(page), 'Add')

/**
 * By default one tablet twice a day for 5 days.
 */
export async function addFreeText(page: Page, name: string, dose = '1', days = '5') {
  await acceptDrug(page, name)
  await fillInDose(page, dose, days)
  await pressAdd(page)
}

export async function reviseDose(page: Page, line: Locator, dose: string) {
  await press(line, 'Revise')
  // The keys below go to whatever has the focus, so typing before the field has it would lose the
  // dose.
  await expect(field(page, 'Dose')).toBeFocused()
  await page.keyboard.type(dose)
  await page.keyboard.press('Enter')
}
