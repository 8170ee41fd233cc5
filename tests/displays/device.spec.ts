/*
 * Plays two journeys through the dashboard of a device. In the first, run for each platform,
 * everything is fetched while the network is there; then the record is read, a consultation is
 * saved and a prescription is printed without it. In the second, the browser app prints while the
 * server is first slow and then silent. Both take the printed sheet from the watcher that they set
 * up before the patient list is reached.
 */
import { addCases } from '../../sandbox/server/hospital/cases'
import { openPatient, openTab, reachPatientList } from '../clinicalSteps'
import { addFreeTextDiagnosis, backToDashboard, openBoard, openConsultation, save } from '../consultation/steps'
import { platforms } from '../platforms'
import { watchPrinter } from '../printer'
import { expect, test } from '../sandbox'
import { SERVER_PATHS } from '../steps'
import { addFreeText } from '../treatment/steps'
import { control, expectDetails, pressPrint } from './steps'

// The platform's name in the title keeps the titles apart, as Playwright refuses two equal ones in
// a file.
for (const platform of platforms)
  test(`${platform.name}: without a network the record is read, and what is saved shows at once`, async ({
    context,
    page,
    sandbox,
  }) => {
    // Triples the time limit for this long journey.
    test.slow()
    const nextSheet = await watchPrinter(context)
    addCases(sandbox.server.hospital)
    await page.setViewportSize({ width: 800, height: 1280 })
    await reachPatientList(page, sandbox, platform)
    // What the page shows from here on must already be on the device.
    await platform.leaveHospital(sandbox)

    await openPatient(page, 'Phulmaya')
    await expect(control(page, 'Vitals')).toContainText('72 /min')
    await expect(control(page, 'Lab results')).toContainText('1.4 abnormal')
    await expect(control(page, 'Treatments')).toContainText('Stopped on')
    await expect(control(page, 'Visits').getByRole('row')).toHaveCount(4)
    await expect(control(page, 'Links').getByRole('link')).toHaveCount(2)
    await expect(control(page, 'Forms').getByRole('status')).toHaveAttribute('data-state', 'needsServer')
    await expectDetails(page, 'Diagnoses', 'Diabetes Mellitus')
    await openTab(page, 'Long-term care')
    await expect(control(page, 'Reviews')).toContainText(/Case History.*What brings the patient.*Weakness/)
    await expect(control(page, 'Vitals sheet').getByRole('status')).toHaveAttribute('data-state', 'notOnDevice')

    await openPatient(page, 'Sanu Bohara')
    await openTab(page, 'Growth')
    await expect(page.locator('.line-chart canvas')).toHaveCount(2)
    await page.getByRole('button', { name: 'General', exact: true }).click()
    await openConsultation(page)
    await page.getByRole('textbox', { name: /^Pulse/ }).fill('118')
    await openBoard(page, 'Diagnosis')
    await addFreeTextDiagnosis(page, 'Worms')
    await openBoard(page, 'Medication')
    for (const name of ['Worm syrup', 'Iron drops']) await addFreeText(page, name)
    await save(page)
    await backToDashboard(page)
    await expect(control(page, 'Vitals')).toContainText('118 /min abnormal')
    await expect(control(page, 'Diagnoses')).toContainText('Worms Not sent yet')
    // One mark for each of the two medicines entered above, Worm syrup and Iron drops.
    await expect(control(page, 'Treatments').getByText('Not sent yet')).toHaveCount(2)
    await openTab(page, 'Prescription')
    await expect(page.locator('.custom-section').getByRole('rowheader')).toHaveCount(2)
    await pressPrint(page, 'Print the prescription')
    // The `s` flag lets the dots run across line breaks, so the pattern also checks the order on
    // the sheet.
    expect((await nextSheet()).text).toMatch(/Name: Sanu Bohara.*Worm syrup.*Iron drops.*\( Prakash Dhami \)/s)
  })

test("a slow server leaves no gap in a device's print, and one that never answers doesn't hold it up", async ({
  context,
  page,
  sandbox,
}) => {
  const nextSheet = await watchPrinter(context)
  const { faults, hospital } = sandbox.server
  addCases(hospital)
  for (const platform of platforms.filter(({ name }) => name === 'browser app'))
    await reachPatientList(page, sandbox, platform)

  for (const request of SERVER_PATHS) faults.add({ request, delay: 2500 })
  await openPatient(page, 'Phulmaya')
  await pressPrint(page, 'Print the summary')
  const slow = await nextSheet()
  // The second print, with the delays gone, is the measure for the first.
  faults.clear()
  await pressPrint(page, 'Print the summary')
  const { text, pictures } = await nextSheet()
  // Checked before the comparison, since two sheets with the same gap would be equal too.
  expect(text).toMatch(/Home Care.*Programs/s)
  expect([slow.text, slow.pictures]).toEqual([text, pictures])

  for (const request of SERVER_PATHS) faults.hold(request)
  await openPatient(page, 'Sanu Bohara')
  await openPatient(page, 'Phulmaya')
  await openTab(page, 'Prescription')
  // It takes four seconds, and more beside other journeys. Whoever waited for a section would wait for ten.
  const printed = page.waitForEvent('frameattached', { timeout: 9000 })
  // The wait for the frame is already running here, because a frame attached before it began would
  // be missed.
  await pressPrint(page, 'Print the prescription')
  await printed
  expect((await nextSheet()).text).toMatch(/Name: Phulmaya Sunar.*Metformin/s)
})
