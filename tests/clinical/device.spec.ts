/*
 * Takes a known patient and a newly registered one through lookup, dashboard, visit, print and
 * consultation, after the platform has left the hospital. The steps form one journey: they share a
 * page, its history and the patients seen so far, so none can be moved or run alone. What is
 * stored before the network goes is all that the later steps can read. Printed sheets are fetched
 * one at a time from a watcher set on the whole context, and exceptions are gathered there too and
 * must be none at the end.
 */
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { expectPatient, expectPatientList, openPatient, openTab, reachPatientList } from '../clinicalSteps'
import * as consultation from '../consultation/steps'
import { platforms } from '../platforms'
import { watchPrinter } from '../printer'
import { expectMessage, fillInPatient, openNewPatient, openRegistration, save } from '../registration/steps'
import { press } from '../roles'
import { expect, test } from '../sandbox'
import { expectLauncher } from '../steps'
import { expectNothingSticksOut, section } from './steps'

for (const platform of platforms) {
  test(`a record is found, read and printed on a ${platform.name} without a network`, async ({
    context,
    page,
    sandbox,
  }) => {
    test.slow()
    const { hospital } = sandbox.server
    const exceptions: Error[] = []
    // Listens on the context and not on the page, so that the second window near the end is
    // covered as well.
    context.on('weberror', exception => exceptions.push(exception.error()))
    const nextSheet = await watchPrinter(context)
    const visitDates = page.locator('.visit-paginator h2')
    addCases(hospital, [cases.tuberculosis])
    // This patient is in the account's list of recent ones but in no record here. The step on a
    // patient seen on another device depends on it.
    const seenElsewhere = [{ uuid: 'of-another-clinic', name: 'Tenzin Lama', identifier: 'FAR1' }]
    for (const account of hospital.accounts)
      account.userProperties.recentlyViewedPatients = JSON.stringify(seenElsewhere)
    await reachPatientList(page, sandbox, platform)
    await page.getByRole('link', { name: 'Home' }).click()
    await expectLauncher(page)
    // Comes after the patient list has been reached once, as the records must be on the device by
    // then.
    await platform.leaveHospital(sandbox)

    await test.step('somebody is registered', async () => {
      const launcher = page.url()
      await openRegistration(page)
      await openNewPatient(page)
      await fillInPatient(page, 'Ojaswi')
      await save(page)
      await expectMessage(page, 'Saved')
      await page.goto(launcher)
    })

    await test.step('the recent patients, a lookup, and somebody without number, photo or visit', async () => {
      await page.getByRole('link', { name: 'Clinical' }).click()
      await expect(page.getByRole('button', { name: 'Birkha Damai' })).toBeVisible()
      await press(page, 'On the wards')
      await expect(page.getByText('This list needs the online client.')).toBeVisible()
      await openPatient(page, 'Ojaswi')
      await expect(page.getByRole('main')).toContainText('A hamlet')
      // Number and photo are missing for this patient. A gap in the data would show as null,
      // undefined or an empty pair of brackets.
      await expect(page.getByRole('banner')).not.toContainText(/null|undefined|\(\)/)
    })

    await test.step('a patient who was seen on another device', async () => {
      // Only Ojaswi has been opened so far, so the one before is the patient from elsewhere. The
      // record cannot be opened, and Ojaswi must stay on the screen.
      await press(page, 'Previous patient')
      await expect(page.getByRole('alert')).toContainText("This patient's record is not on this device.")
      await expectPatient(page, 'Ojaswi')
    })

    await test.step('the dashboard, another tab, and its print', async () => {
      await openPatient(page, 'Birkha')
      await expect(section(page, 'Diagnoses')).toContainText('Tuberculosis of Lung')
      await openTab(page, 'Tuberculosis')
      await expect(page.locator('.line-chart canvas')).toBeVisible()
      await expect(page.getByText('Missing here, because it needs the online client: Tuberculosis card')).toBeVisible()
      // The line for the signature belongs to the printed card alone: it is missing here and
      // demanded from the sheet below.
      await expect(page.getByText('Signature of the clinician')).toHaveCount(0)
      await press(page, 'Print')
      await expect(page.getByRole('button', { name: 'Print the open visit' })).toHaveCount(0)
      await press(page, 'Print the tuberculosis card')
      const { text, pictures } = await nextSheet()
      // The parts must come in this order. The s flag lets the dots run across line breaks.
      expect(text).toMatch(/District Hospital.*Birkha Damai \(ZAN100004\).*Tuberculosis of Lung.*Signature of the/s)
      // One picture that reaches 700 is enough. A sheet without pictures gives minus infinity and
      // fails.
      expect(Math.max(...Object.values(pictures))).toBeGreaterThanOrEqual(700)
    })

    await test.step('a visit, the one before it, and its print', async () => {
      await section(page, 'Visits').getByRole('table').getByRole('button').first().click()
      await expect(page.getByText('Current Visit')).toBeVisible()
      await press(page, 'Previous visit')
      await expect(visitDates).toContainText(' - ')
      await expect(page.getByRole('main')).toContainText('36.9')
      await press(page, 'Print')
      const { text } = await nextSheet()
      for (const part of ['Birkha Damai', await visitDates.innerText(), '36.9']) expect(text).toContain(part)
    })

    // Taken while the earlier visit is open. The second window prints from this address long after
    // the page has left it.
    const visitAddress = page.url()

    await test.step('the previous patient, narrow screens, and the search for a clinician', async () => {
      await page.getByTitle('Back to patient dashboard').click()
      // Birkha was opened after Ojaswi, so the patient before is now one whose record is here.
      await press(page, 'Previous patient')
      await expectPatient(page, 'Ojaswi')
      for (const width of [800, 400]) await expectNothingSticksOut(page, width)
      await page.setViewportSize({ width: 800, height: 1280 })
      await press(page, 'OPD')
      await page.getByRole('combobox', { name: 'Enter on behalf' }).fill('Hema')
      await expect(page.getByRole('dialog')).toContainText('Suggestions need the server')
      await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
    })

    await test.step('back through all of it', async () => {
      // Returns the check without running it, so that the list below can be written down before
      // the first step back.
      const onDashboard = (name: string) => async () => {
        await expectPatient(page, name)
        await expect(page.getByRole('navigation', { name: 'Dashboard' })).toBeVisible()
      }
      // The journey in reverse, from Birkha's dashboard, which was left last, to the launcher. The
      // patient who could not be opened, the tab, the prints and the dialog have no entry, so none
      // of them may add a step to the history.
      const screens = [
        onDashboard(cases.tuberculosis.person.givenName),
        () => expect(visitDates).toContainText(' - '),
        () => expect(page.getByText('Current Visit')).toBeVisible(),
        onDashboard(cases.tuberculosis.person.givenName),
        () => expectPatientList(page),
        onDashboard('Ojaswi'),
        () => expectPatientList(page),
        () => expectLauncher(page),
      ]
      for (const expectScreen of screens) {
        await page.goBack()
        await expectScreen()
      }
    })

    await test.step('a second window prints from the same store, and the first saves what it had begun', async () => {
      const launcher = page.url()
      await page.getByRole('link', { name: 'Clinical' }).click()
      await openPatient(page, 'ZAN100004')
      await consultation.openConsultation(page)
      await consultation.openBoard(page, 'Diagnosis')
      await consultation.addFreeTextDiagnosis(page, 'Night sweats')
      // The wait is set up before the window opens, or its event could be missed.
      const opened = context.waitForEvent('page')
      await page.evaluate(address => void window.open(`${address}/print`, '_blank', 'noopener'), visitAddress)
      const printing = await opened
      // The sheet comes from the second window, as the watcher covers the whole context.
      expect((await nextSheet()).text).toContain('36.9')
      await expect.poll(() => printing.isClosed()).toBe(true)
      // The diagnosis was entered before the other window read the store, and is saved only after
      // that window has closed.
      await consultation.save(page)
      await consultation.backToDashboard(page)
      await expect(section(page, 'Diagnoses')).toContainText('Night sweats')
      await page.goto(launcher)
      await expectLauncher(page)
    })

    // Errors that the app catches itself would show as this link, the others in the list checked
    // next.
    await expect(page.getByRole('link', { name: 'Error logs' })).toHaveCount(0)
    expect(exceptions).toEqual([])
  })
}
