/** How a clinician finds her way among the controls of a dashboard. */
import { expect, type Page } from '@playwright/test'

export const control = (page: Page, title: string) =>
  page.locator('main .control').filter({ has: page.getByRole('heading', { level: 2, name: title, exact: true }) })

/** Opens a control's dialog by its title, sees these texts in it, and closes it. */
export async function expectDetails(page: Page, title: string, ...texts: (string | RegExp)[]) {
  await page.getByRole('heading', { level: 2 }).getByRole('button', { name: title, exact: true }).click()
  await expectDialog(page, ...texts)
}

export async function expectDialog(page: Page, ...texts: (string | RegExp)[]) {
  const dialog = page.getByRole('dialog')
  for (const text of texts) await expect(dialog).toContainText(text)
  await page.keyboard.press('Escape')
  await expect(dialog).toHaveCount(0)
}

export async function pressPrint(page: Page, label: string) {
  await page.getByRole('button', { name: 'Print', exact: true }).click()
  await page.getByRole('button', { name: label }).click()
}
