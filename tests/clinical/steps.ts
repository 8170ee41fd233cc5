import { expect, type Page } from '@playwright/test'

/** The area of a dashboard's section, by its title. */
export const section = (page: Page, title: string) => page.locator(`[id="${title.replaceAll(' ', '-')}"]`)

export async function expectNothingSticksOut(page: Page, width: number) {
  await page.setViewportSize({ width, height: 1280 })
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(width)
}
