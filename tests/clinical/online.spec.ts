/*
 * Drives the online client through one long journey: the patient list, the lookups and their
 * prints, the records of two patients, and a change of location, clinician and day. The steps
 * share one page and one seeded hospital, so a step starts from the screen and the data that the
 * one before left behind. A print is pressed first and its sheet is then taken with nextSheet, in
 * that order. Errors that no page catches gather in one array, which has to be empty at the end.
 */
import type { Locator, Page } from '@playwright/test'
import { addCases } from '../../sandbox/server/hospital/cases'
import { Chart } from '../../sandbox/server/hospital/cases/chart'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { expectPatient, openPatient, openTab, reachPatientList } from '../clinicalSteps'
import { expectPrinted, expectShown } from '../day/asTyped'
import { fullName, typed } from '../day/typed'
import { watchPrinter } from '../printer'
import { press } from '../roles'
import { expect, test } from '../sandbox'
import { section } from './steps'

// Playwright refuses tap() in a context without touch, and the chart step below taps.
test.use({ hasTouch: true })

/** Two fingers that part, in the middle of an element. */
async function spread(page: Page, element: Locator) {
  // An element that is not visible has no box; the zeros then put the fingers around the page's
  // top left corner instead of throwing here.
  const { x = 0, y = 0, width = 0, height = 0 } = (await element.boundingBox()) ?? {}
  // Playwright's own touchscreen has one finger only, so the gesture goes through the DevTools
  // protocol, which ties this helper to Chromium.
  const screen = await page.context().newCDPSession(page)
  // The points lie left and right of the centre. In a box with x 100 and width 400 the centre is
  // 300, so fingers(40) gives 260 and 340, and fingers(160) gives 140 and 460.
  const fingers = (apart: number) => [-1, 1].map(side => ({ x: x + width / 2 + side * apart, y: y + height / 2 }))
  await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers(40) })
  for (const apart of [80, 160])
    await screen.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: fingers(apart) })
  // The protocol wants no points in a touchEnd: both fingers are lifted.
  await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/**
 * Adds a second inpatient whose name, and whose ward, are the texts from typed, so that they turn
 * up in tiles, tables and prints. The bed is filed under the uuid of the visit, which therefore
 * has to exist first.
 */
function admitWithAwkwardTexts(hospital: Hospital) {
  const { givenName, familyName, village } = typed
  const chart = new Chart(hospital, { givenName, familyName, gender: 'F', identifier: 'ZAN100009', ageInDays: 9000 })
  const stay = chart.visit('IPD', 1)
  chart.record(stay, chart.at(1), { encounterType: 'ADMISSION' })
  hospital.beds.set(stay.uuid, { ward: village, bedNumber: '7' })
}

test('the online client lists who is in the hospital, and shows and prints their records', async ({
  context,
  page,
  sandbox,
}) => {
  test.slow()
  const exceptions: Error[] = []
  // Listening on the context and not on the page also covers the window that opens for printing a
  // visit.
  context.on('weberror', exception => exceptions.push(exception.error()))
  const nextSheet = await watchPrinter(context)
  addCases(sandbox.server.hospital)
  admitWithAwkwardTexts(sandbox.server.hospital)
  await reachPatientList(page, sandbox, 'online')

  await test.step('a long list is drawn as it is scrolled, and says that there may be more', async () => {
    // In a window this small only part of the 50 tiles is drawn at first, which the count below
    // relies on.
    await page.setViewportSize({ width: 700, height: 500 })
    await page.locator('#patientIdentifier').fill('ZAN')
    await press(page, 'Search')
    await expect(page.getByText('These are the first 50; there may be more.')).toBeVisible()
    const tiles = page.locator('.patient-tiles > li')
    expect(await tiles.count()).toBeLessThan(50)
    // wheel() does not wait for the scrolling to end, so one turn and one count would be a race.
    // The poll turns and counts again until all 50 are there.
    await expect.poll(() => page.mouse.wheel(0, 2000).then(() => tiles.count())).toBe(50)
    await page.setViewportSize({ width: 1280, height: 800 })
  })

  await test.step('lookups as tiles and as a printed table', async () => {
    await page.getByRole('button', { name: /^In the hospital \(\d\)/ }).click()
    await expect(page.getByRole('button', { name: 'Dambar Khatri' })).toContainText('Admitted')
    // The lookup of those in the hospital also holds patients who have a visit but no admission.
    await expect(page.getByRole('button', { name: 'Birkha Damai' })).not.toContainText('Admitted')
    await expectShown(page.locator('.patient-tiles'), fullName)
    // The two are Dambar Khatri and the patient from admitWithAwkwardTexts.
    await press(page, 'On the wards (2)')
    await expect(page.getByRole('row', { name: 'Dambar Khatri' })).toContainText('G-12')
    await expectShown(page.getByRole('table'), fullName, typed.village)
    await press(page, 'Print')
    const sheet = await nextSheet()
    // The s flag lets the dots run across line ends, from the heading through the time of
    // printing, such as "04 Mar 25 9:05 am", to the row with the bed.
    expect(sheet.text).toMatch(
      /On the wards \(2\)\s+\d\d \w{3} \d\d \d+:\d\d [ap]m\s+Number.*ZAN100002\s+Dambar Khatri\s+General Ward\s+G-12/s,
    )
    expectPrinted(sheet, fullName, typed.village)
  })

  await test.step('the print of a list that is narrowed down says so', async () => {
    // Here the field narrows the open lookup without a press on Search, so the count in the
    // printed heading falls from 2 to 1.
    await page.locator('#patientIdentifier').fill(typed.familyName)
    await press(page, 'Print')
    const sheet = await nextSheet()
    expectPrinted(sheet, 'On the wards (1)', `Not the whole list. Narrowed down to: ${typed.familyName}`, fullName)
    expect(sheet.text).not.toContain('Dambar')
    // The next step presses Dambar's number, which the narrowed list does not show.
    await page.locator('#patientIdentifier').clear()
  })

  await test.step('an admitted patient, whose visit prints in a window of its own', async () => {
    await press(page, 'ZAN100002')
    await expectPatient(page, 'Dambar')
    await expect(page.getByRole('main').getByText('Admitted', { exact: true })).toBeVisible()
    await press(page, 'Print')
    // The wait for the new window starts together with the press; begun afterwards, it could miss
    // a window that opened at once.
    const [printing] = await Promise.all([context.waitForEvent('page'), press(page, 'Print the open visit')])
    expect((await nextSheet()).text).toMatch(/Dambar Khatri.*\(IPD\).*Pneumonia/s)
    await expect.poll(() => printing.isClosed()).toBe(true)
  })

  await test.step('a disease template with its dialog, and a chart of two units under the fingers', async () => {
    await openPatient(page, 'Birkha')
    await openTab(page, 'Tuberculosis')
    await expect(section(page, 'Tuberculosis card')).toContainText('In the Lungs')
    await press(page, 'Tuberculosis card')
    const dialog = page.getByRole('dialog')
    await expect(dialog.getByRole('heading', { name: /^Progress/ })).toHaveCount(3)
    await expect(dialog.locator('canvas')).toBeVisible()
    await expect(dialog.getByRole('table').first()).toContainText('51.5')
    await dialog.getByRole('button', { name: 'Close' }).click()
    const chart = section(page, 'Weight and fever').locator('.u-over')
    await chart.tap()
    await expect(page.getByRole('tooltip')).toContainText(/Weight 49 kg.*Temperature 37.2/i)
    // A tap outside the chart has to take the tooltip away.
    await page.getByRole('heading', { name: 'Weight and fever' }).tap()
    await expect(page.getByRole('tooltip')).toHaveCount(0)
    // Parting the fingers zooms in, and "Show all" is offered only while the chart is zoomed: the
    // press waits for the button, and the button has to go once it is used.
    await spread(page, chart)
    await press(page, 'Show all')
    await expect(page.getByRole('button', { name: 'Show all' })).toHaveCount(0)
  })

  await test.step('another location, clinician and day', async () => {
    await press(page, 'OPD')
    await page.getByRole('combobox', { name: 'Location' }).selectOption({ label: 'Ward 7' })
    await page.getByRole('combobox', { name: 'Enter on behalf' }).fill('Hema')
    await page.getByRole('option', { name: 'Hema Rawal' }).click()
    // A day in the future is refused with a message and the dialog stays open, so the next fill
    // corrects the same field.
    await page.getByLabel('Enter data for').fill('2999-01-01')
    await press(page, 'OK')
    await expect(page.getByText('Choose today or an earlier day.')).toBeVisible()
    await page.getByLabel('Enter data for').fill('2025-03-04')
    // Accepting the choice loads the page anew. The wait has to be in place before the press, or
    // the checks could still read the old page.
    await Promise.all([page.waitForEvent('load'), press(page, 'OK')])
    await expectPatient(page, 'Birkha Damai')
    await expect(page.getByRole('button', { name: 'Ward 7,Hema Rawal,04 Mar 25' })).toBeVisible()
    await expect(page.getByText('You are recording for 04 Mar 25, not for today.')).toBeVisible()
    await expect(page.getByText('You are recording on behalf of Hema Rawal.')).toBeVisible()
  })

  // Checked last, so that it covers all the steps.
  expect(exceptions).toEqual([])
})
