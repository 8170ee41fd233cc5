/*
 * Plays one woman's day through, once for each platform: a clerk registers her, a doctor treats
 * her without a network, the browser is killed and started again, and what was recorded is sent.
 * Then a fresh browser of the other platform and the online client must show the same. The steps
 * share one sandbox server and depend on each other's results, so their order cannot be changed.
 * What the server holds is compared right after the sending and again at the end, when the other
 * clients have opened her record too.
 */
import type { Page } from '@playwright/test'
import type { SandboxServer } from '../../sandbox/server'
import { expectPatientList, openPatient, reachPatientList } from '../clinicalSteps'
import { told } from '../consultation/records'
import { platforms } from '../platforms'
import { watchPrinter } from '../printer'
import { openRegistration, setUp } from '../registration/steps'
import { expect } from '../sandbox'
import { expectLauncher, expectStatus, logIn, logOut, synchronise } from '../steps'
import { ordersAt, told as toldOrder } from '../treatment/records'
import * as asTyped from './asTyped'
import { test } from './device'
import * as day from './steps'
import { fullName, typed } from './typed'

/** The first number that the sandbox's server gives out. */
const NUMBER = 'ZAN700001'

/** Not even the browser app's own files come. Answers what brings the network back. */
const loseNetwork = ({ faults }: SandboxServer) => faults.add({ request: '*', cut: true })

/**
 * Works from the clinical and the registration app. From any other address the replacement finds
 * nothing, and the same page is loaded again.
 */
async function goHome(page: Page) {
  await page.goto(page.url().replace(/(clinical|registration)\/index\.html.*/, 'home/index.html'))
  await expectLauncher(page)
}

async function openFromLauncher(page: Page, nameOrNumber: string) {
  await page.getByRole('link', { name: 'Clinical' }).click()
  await expectPatientList(page)
  await openPatient(page, nameOrNumber)
}

async function expectCleanSync(page: Page, { faults }: SandboxServer) {
  // Held, so that the word of the run before is not taken for this one's.
  const goOn = faults.hold('*/events/patient')
  await synchronise(page, 'Sync in Progress...')
  // The run could not end while its request is held, so it is let go before the success is
  // awaited.
  goOn()
  await expectStatus(page, 'Data Synced Successfully')
  await expect(page.getByRole('link', { name: 'Error logs' })).toBeHidden()
}

/**
 * Run twice with the same expectations, so that a second registration, encounter or order from any
 * client is noticed.
 */
function expectOnceAtServer(server: SandboxServer) {
  const { hospital } = server
  // Without an owner the empty text stands in, and the picture below is then not found.
  const uuid = hospital.patients.ownerOf(NUMBER) ?? ''
  // A second number given out would mean that she was registered twice.
  expect(hospital.patients.ownerOf('ZAN700002')).toBeFalsy()
  expect(hospital.patients.pictures.has(uuid)).toBe(true)
  // The list must have exactly these two entries, the clerk's and then the doctor's, once it is
  // reversed. The pulse of 88 stands twice because consult fills it in before and after adding the
  // Triage template.
  expect(hospital.encounters.of(uuid).map(told).reverse()).toMatchObject([
    { values: ['Pulse: 72', 'Registration Fee: 10'], diagnoses: [], orders: [] },
    {
      values: [`Consultation Note: ${typed.note}`, 'Pulse Abnormal: false', 'Pulse: 88', 'Pulse: 88', 'Weight: 52'],
      diagnoses: [`${typed.diagnosis}, PRESUMED`],
      orders: ['Bilirubin'],
    },
  ])
  // Sorted, so that the order of sending does not matter. The dose was corrected before anything
  // was sent, so the server sees one new order with 2 tablets and no trace of the first dose.
  expect(ordersAt(server, uuid).map(toldOrder).sort()).toEqual([
    `NEW ${typed.drug}: 2 Tablet(s) Twice a day for 5 Day(s)`,
    'NEW Honey: 1 Tablet(s) Twice a day for 5 Day(s)',
  ])
}

for (const [place, platform] of platforms.entries()) {
  // With two platforms, place 0 takes platform 1 and place 1 takes platform 0. Where there is no
  // such neighbour, the platform is its own partner.
  const otherPlatform = platforms[1 - place] ?? platform

  // The page of the test's own context is kept as "elsewhere" until the tablet is done with. It
  // shares nothing with the device's disk, so it learns of her from the server alone.
  test(`a whole day on the ${platform.name}`, async ({ browser, context, device, page: elsewhere, sandbox }) => {
    test.setTimeout(480_000)
    const { server } = sandbox
    // Errors of this context join those that the device collects itself, so that one expectation
    // at the end covers both.
    context.on('weberror', exception => device.exceptions.push(exception.error()))
    const desk = await device.start()
    const { page } = desk
    await setUp(page, sandbox, platform)
    const regainNetwork = loseNetwork(server)

    await test.step('the clerk registers a woman, records her visit and prints her card', async () => {
      await openRegistration(page)
      await day.register(page)
      await day.recordVisit(page)
      await day.printCard(desk)
      await asTyped.printCards(desk)
      await asTyped.findAtDesk(page)
      await goHome(page)
      await logOut(page)
    })

    await test.step('the doctor logs in, and the network is gone before anything is sent', async () => {
      // The network is back just for the login. It is cut again as soon as the launcher stands,
      // and this time faults.clear() lifts the cut later.
      regainNetwork()
      await logIn(page, 'doctor', 'Doctor123')
      await expectLauncher(page)
      loseNetwork(server)
    })

    await test.step('he finds her, records, corrects a dose and prints the prescription', async () => {
      await openFromLauncher(page, typed.givenName)
      await day.consult(page)
      await day.correctDose(page)
      await day.expectDashboard(page, { unsent: 3 })
      await asTyped.findInList(page)
      // Another patient is opened in between because openDialogs needs one that was open before
      // her.
      await openPatient(page, 'ZAN200900')
      await page.locator('#patients-link').click()
      await asTyped.expectShown(page.locator('.patient-tiles'), fullName, typed.village)
      await openPatient(page, typed.givenName)
      await asTyped.openDialogs(page)
      await asTyped.printSummary(desk)
      await day.printPrescription(desk)
    })

    await test.step('the browser is killed and started again, and the network returns', async () => {
      await device.kill(desk.page)
      // The same profile folder is used again, so what was recorded must come from the disk. The
      // page from before the crash is dead, hence the new one under the same name.
      const restarted = await device.start()
      const { page } = restarted
      await page.goto(platform.firstPage(sandbox))
      await expect(page.getByLabel('User name')).toBeVisible()
      // Proves that nothing had reached the server before the crash; otherwise the sending below
      // would show little.
      expect(server.hospital.patients.ownerOf(NUMBER)).toBeFalsy()
      server.faults.clear()
      await logIn(page, 'doctor', 'Doctor123')
      await expectLauncher(page)
      await expectCleanSync(page, server)
      expectOnceAtServer(server)
      await openFromLauncher(page, NUMBER)
      await day.expectDashboard(page, { unsent: 0 })
      await asTyped.openVisit(restarted)
      await device.kill(page)
    })

    await test.step(`a new ${otherPlatform.name} shows the same`, async () => {
      await reachPatientList(elsewhere, sandbox, otherPlatform)
      await goHome(elsewhere)
      // The first download takes patients from the prepared files only, which are older than she is.
      await expectCleanSync(elsewhere, server)
      await openFromLauncher(elsewhere, typed.givenName)
      await day.expectDashboard(elsewhere, { unsent: 0 })
      await day.expectConsultation(elsewhere)
      await goHome(elsewhere)
      // The consultation was opened here without saving. A further run must end without errors,
      // and the last comparison shows whether it added anything at the server.
      await expectCleanSync(elsewhere, server)
    })

    await test.step('the online client shows the same', async () => {
      await elsewhere.close()
      const office = await browser.newPage()
      // This page has a context of its own, which the listener at the top does not hear.
      office.on('pageerror', exception => device.exceptions.push(exception))
      const desk = { page: office, nextSheet: await watchPrinter(office.context()) }
      await reachPatientList(office, sandbox, 'online')
      await openPatient(office, typed.givenName)
      await day.expectDashboard(office, { unsent: 0 })
      await asTyped.findInList(office)
      await asTyped.openVisit(desk)
      await asTyped.enrol(office)
      await asTyped.printLatestPrescription(desk)
      await day.expectConsultation(office)
      await office.close()
    })

    expectOnceAtServer(server)
    expect(server.journal.sentTo('/log/')).toEqual([])
    expect(device.exceptions).toEqual([])
  })
}
