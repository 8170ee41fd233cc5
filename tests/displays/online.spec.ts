import type { Page } from '@playwright/test'
import { addCases } from '../../sandbox/server/hospital/cases'
import { openPatient, openTab, reachPatientList } from '../clinicalSteps'
import { watchPrinter } from '../printer'
import { expect, type Sandbox, test } from '../sandbox'
import { control, expectDetails, expectDialog, pressPrint } from './steps'

async function open(page: Page, sandbox: Sandbox, name: string) {
  addCases(sandbox.server.hospital)
  await reachPatientList(page, sandbox, 'online')
  await openPatient(page, name)
}

test('a long record is read, on the screen, in its dialogs and on paper', async ({ context, page, sandbox }) => {
  test.slow()
  const nextSheet = await watchPrinter(context)
  await open(page, sandbox, 'Phulmaya')
  await expect(control(page, 'Treatments')).toContainText('Stopped on')
  await expectDetails(page, 'Vitals', 'All Vitals', /visits.*Pulse/, 'Systolic (mm Hg)', 'Nutrition')
  await expectDetails(page, 'Diagnoses', 'All Diagnoses', 'Hypertension')
  await expectDetails(page, 'Lab results', 'All Lab Results', '1.4 abnormal')
  await expectDetails(page, 'Treatments', 'Metformin 500 mg Tablet (Tablet)', 'Oral')
  await expectDetails(page, 'Visits', /(OPD.*){14}/)
  await expectDetails(page, 'Forms', /(Vitals.*){4}/)
  await page.getByRole('button', { name: 'View Chronic Care Review' }).click()
  await expectDialog(page, 'Diet, Foot Care')
  const report = await page.getByRole('link', { name: 'Open the report' }).getAttribute('href')
  expect((await page.request.get(sandbox.address + report)).headers()['content-type']).toBe('application/pdf')
  await pressPrint(page, 'Print the summary')
  const summary = await nextSheet()
  expect(summary.markup).toMatch(/@bottom-center \{ content: "\d\d \w+ \d\d \d+:\d\d [ap]m" \}/)
  // The dates of the grid run across, and the sample that is closed on the screen is there too.
  expect(summary.text).toMatch(/Blood Sugar Fasting[^\n]*\t\s*\d+\t\s*104.*stood for an hour.*Sample at .*Stopped on/s)

  await openTab(page, 'Long-term care')
  await expect(control(page, 'Drugs being taken')).toContainText('Scheduled')
  await expectDetails(page, 'Regimen', 'Metformin', '0.5', 'Stop')
  await expectDetails(page, 'Vitals sheet', 'Pulse (/min)')
  await control(page, 'Ulcers').getByRole('button', { name: 'Ulcer Picture' }).first().click()
  await expect(page.getByRole('dialog').getByRole('img')).toHaveJSProperty('naturalWidth', 640)
  await expectDialog(page, 'Ulcer Width: 1.5')
  await openTab(page, 'Trends')
  await expectDetails(page, 'Blood pressure', 'With sugar and drugs', 'Blood Sugar Fasting')

  await openPatient(page, 'Sanu Bohara')
  await openTab(page, 'Growth')
  await expect(page.locator('.line-chart canvas')).toHaveCount(2)
  await pressPrint(page, 'Print the growth chart')
  expect(Math.max(...Object.values((await nextSheet()).pictures))).toBeGreaterThanOrEqual(700)
})

test('observations are corrected from the flow sheet and from the forms; a refusal loses nothing', async ({
  page,
  sandbox,
}) => {
  await open(page, sandbox, 'Phulmaya')
  const dialog = page.getByRole('dialog')
  const save = () => dialog.getByRole('button', { name: 'Save' }).click()
  const edit = page.getByRole('button', { name: 'Edit Nutrition' })
  const rightEnd = () => edit.evaluate(button => button.getBoundingClientRect().right)
  // With text of twice the size an upright tablet has this width left.
  await page.setViewportSize({ width: 400, height: 640 })
  await expect.poll(rightEnd).toBeLessThan(400)
  await page.setViewportSize({ width: 1280, height: 800 })
  await edit.click()
  await dialog.getByLabel(/^Weight/).fill('64.5')
  sandbox.server.faults.add({ request: 'POST *zanvikencounter', status: 500, times: 1 })
  await save()
  await expect(dialog.getByRole('alert').filter({ hasText: 'could not be saved' })).toBeVisible()
  const question = page.waitForEvent('dialog').then(asked => asked.dismiss())
  await dialog.getByRole('button', { name: 'Close' }).click()
  await question
  await save()
  await expect(control(page, 'Vitals')).toContainText('64.5 kg')

  await openTab(page, 'Long-term care')
  await page.getByRole('button', { name: 'Edit Vitals' }).first().click()
  const pulse = dialog.getByRole('textbox', { name: /^Pulse/ })
  await pulse.fill('720')
  await save()
  await expect(pulse).toBeFocused()
  await pulse.fill('112')
  const goOn = sandbox.server.faults.hold('POST *zanvikencounter')
  await save()
  // Nothing that the save no longer takes can be typed.
  await expect(pulse.and(page.locator('[inert] *'))).toBeVisible()
  goOn()
  await expect(control(page, 'Vitals sheet').getByRole('row').nth(1)).toContainText('112 !')
})

test('a stay in hospital: bed, films, an image that the archive has and one that it lacks', async ({
  context,
  page,
  sandbox,
}) => {
  await open(page, sandbox, 'Dambar')
  await expectDetails(page, 'Diagnoses', 'RULED OUT')
  await openTab(page, 'Long-term care')
  const drugs = control(page, 'Drugs being taken')
  await expect(drugs).toContainText('Intravenous')
  await page.setViewportSize({ width: 600, height: 960 })
  const runOver = (cells: Element[]) =>
    cells.filter(cell => cell.scrollWidth > cell.clientWidth).map(cell => cell.textContent)
  expect(await drugs.locator('td').evaluateAll(runOver)).toEqual([])
  await page.setViewportSize({ width: 1280, height: 800 })
  await openTab(page, 'Ward')
  await expect(control(page, 'Admission')).toContainText('G-12')
  await expectDetails(page, 'X-ray orders', 'All X-ray orders', 'Shadow over the right lower lobe')
  await control(page, 'Films').getByRole('button').click()
  await expectDialog(page, '(1 of 2)')

  const archive = control(page, 'Picture archive')
  await archive.getByRole('button', { name: 'X-Ray Spine' }).click()
  await expect(page.getByText('No image available yet for order: X-Ray Spine')).toBeVisible()
  const opening = context.waitForEvent('page')
  await archive.getByRole('button', { name: 'X-Ray Chest' }).click()
  await expect(await opening).toHaveURL(/^http:\/\/archive\.localhost.*\/ZAN100002\/ORD-/)
  const checks = sandbox.server.journal.requests.filter(
    ({ method, path }) => method === 'HEAD' && path.includes('archive'),
  )
  expect(checks.map(({ status }) => status)).toEqual([302, 404, 302, 200])

  await page.getByRole('button', { name: 'General', exact: true }).click()
  const address = await page.getByRole('link', { name: 'Current visit' }).getAttribute('href')
  await page.goto(new URL(address ?? '', page.url()).href)
  await expect(control(page, 'Diagnoses')).toContainText(/Initial.*Current/)
  await openTab(page, 'Stay')
  await expect(control(page, 'Treatments').getByRole('img', { name: 'Stopped' })).toHaveCount(1)
  await expect(control(page, 'Vitals')).toContainText('39.4 !')
  await expect(control(page, 'Fever').locator('canvas')).toBeVisible()
  await expect(page.locator('.custom-section')).toContainText('84 /min')
})

test('a request that is never answered holds up no other section, and a print only for its patience', async ({
  context,
  page,
  sandbox,
}) => {
  const nextSheet = await watchPrinter(context)
  await page.clock.install()
  sandbox.server.faults.add({ request: '*labOrderResults', until: new Promise(() => {}) })
  await open(page, sandbox, 'Phulmaya')
  await expectDetails(page, 'Diagnoses', 'Hypertension')
  const askedForPrint = page.waitForRequest(/labOrderResults/)
  await pressPrint(page, 'Print the summary')
  await askedForPrint
  await page.clock.fastForward(30_000)
  expect((await nextSheet()).text).toMatch(/Lab results\s+[^\n]*server/)
  await expect(control(page, 'Lab results').getByRole('button', { name: 'Try again' })).toBeVisible()
})
