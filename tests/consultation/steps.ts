/** What a clinician does again and again in a consultation. */

import type { Page } from '@playwright/test'
import { expect } from '../expect'
import { press } from '../roles'

const boards = (page: Page) => page.getByRole('navigation', { name: 'Parts of the consultation' })

export const expectBoard = (page: Page, name: string) =>
  expect(boards(page).getByRole('button', { name, exact: true })).toHaveAttribute('aria-current', 'true')

/**
 * Starts from a patient's dashboard, and waits for the tabs because the other helpers press them.
 */
export async function openConsultation(page: Page) {
  await page.getByRole('banner').getByRole('button', { name: 'Consultation', exact: true }).click()
  await expect(boards(page)).toBeVisible()
}

export const pressTab = (page: Page, name: string) => boards(page).getByRole('button', { name, exact: true }).click()

/**
 * For a change of board that has to succeed. Where invalid input should stop it, use pressTab,
 * which does not wait for the new board.
 */
export async function openBoard(page: Page, name: string) {
  await pressTab(page, name)
  await expectBoard(page, name)
}

export const pressSave = (page: Page) => page.getByRole('banner').getByRole('button', { name: 'Save' }).click()

/** Until the board stands again, made for what was saved. */
export async function save(page: Page, pressIt = pressSave) {
  // A handle stays with this very element, while a locator would find the new board just as well
  // and could not tell that the old one is gone.
  const board = await page.getByRole('main').elementHandle()
  await pressIt(page)
  // An element that was taken out of the page counts as hidden too.
  await board?.waitForElementState('hidden')
  await expect(page.getByRole('main')).toBeVisible()
}

export async function addTemplate(page: Page, label: string) {
  await press(page, 'Add a form')
  await page.locator('.catalogue').getByRole('button', { name: label, exact: true }).click()
  await expect(page.getByRole('heading', { name: label, exact: true })).toBeVisible()
}

/**
 * Several forms can match the label; the first is taken.
 */
export const openTemplate = (page: Page, label: string) =>
  page.locator('.template-panel > nav').getByRole('button', { name: label }).first().click()

export const backToDashboard = (page: Page) => page.getByTitle(/^Back to .*dashboard$/i).click()

/** Types into the row that is empty, and answers that row. */
export async function typeDiagnosis(page: Page, text: string) {
  const rows = page.locator('.new-diagnosis')
  // count() does not wait, so a row has to be there before it is called.
  await expect(rows.last()).toBeVisible()
  // Fixed by number: with one row this is nth(0), and it stays that row when an empty one is added
  // below, whereas last() would move on.
  const row = rows.nth((await rows.count()) - 1)
  await row.locator('input').fill(text)
  return row
}

/**
 * "Accept" comes first: it turns the typed text into a diagnosis without a code.
 */
export async function addFreeTextDiagnosis(page: Page, text: string) {
  const row = await typeDiagnosis(page, text)
  for (const name of ['Accept', 'Primary', 'Presumed']) await row.getByRole('button', { name }).click()
}
