/*
 * Takes one consultation through saving, correcting and sending on every platform in the list,
 * with the server out of reach except while synchronise runs. What is entered is saved on the
 * device first; synchronise then pushes it and compares the encounters that reached the server,
 * put into short strings by told, with the expected ones. The steps build on each other: later
 * expectations still include the encounter that the first step made. The losses variable holds the
 * functions that end the present loss of the server, and is filled again after each push.
 */
import type { Page } from '@playwright/test'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { openPatient, reachPatientList } from '../clinicalSteps'
import { platforms } from '../platforms'
import { press } from '../roles'
import { expect, test } from '../sandbox'
import { loseServer } from '../steps'
import { newEncounters, told } from './records'
import {
  addFreeTextDiagnosis,
  addTemplate,
  backToDashboard,
  openBoard,
  openConsultation,
  openTemplate,
  save,
} from './steps'

const patient = cases.longTerm
const field = (page: Page, name: string) => page.getByRole('main').getByRole('textbox', { name })

/**
 * Expects the consultation to be open on its observations, and the server to be lost, since it
 * checks the notices that the boards show without one. Two pulses are entered on purpose, 88 in
 * the first form and 90 in Triage, and both have to be kept apart.
 */
async function recordEverything(page: Page) {
  await field(page, 'Pulse').fill('88')
  await field(page, 'Temperature').fill('38.5')
  await addTemplate(page, 'Triage')
  await field(page, 'Pulse').fill('90')
  await field(page, 'Weight').fill('52')
  await openBoard(page, 'Diagnosis')
  await expect(page.getByRole('main')).toContainText(/free text only.*Earlier diagnoses are listed on the dashboard/)
  await addFreeTextDiagnosis(page, 'Bee sting')
  await openBoard(page, 'Orders')
  // The order counts: "Urgent" comes right after the X-ray and marks that order alone, as the
  // expected "X-Ray Chest, urgent" shows.
  for (const name of ['Complete Blood Count', 'Bilirubin', 'Radiology', 'X-Ray Chest', 'Urgent'])
    await press(page, name)
  await openBoard(page, 'Disposition')
  await expect(page.getByText('The choices need the server')).toBeVisible()
  await openBoard(page, 'Consultation')
  await expect(page.getByRole('row', { name: 'Weight' })).toContainText('52 kg')
  await field(page, 'Consultation Notes').fill('Swollen hand')
}

for (const platform of platforms) {
  test(`a consultation on the ${platform.name}, corrected before and after it is sent`, async ({
    context,
    page,
    sandbox,
  }) => {
    test.slow()
    const { server } = sandbox
    const exceptions: Error[] = []
    context.on('weberror', exception => exceptions.push(exception.error()))
    addCases(server.hospital)
    // Taken after the cases are added, so that their own encounters do not count as new.
    const added = newEncounters(server, patient.uuid)
    await reachPatientList(page, sandbox, platform)
    let losses = loseServer(server)
    // Brings the server back, pushes, and waits until exactly the expected encounters have
    // arrived. The list has to agree in length and order, while an encounter may hold more than
    // the keys named. The server is lost again only when "Sync" can be pressed once more, so that
    // the loss does not cut into a push.
    const synchronise = async (expected: object[]) => {
      for (const end of losses) end()
      await press(page, 'Sync')
      await expect.poll(() => added().map(told)).toMatchObject(expected)
      await expect(page.getByRole('button', { name: 'Sync', exact: true })).toBeEnabled()
      losses = loseServer(server)
    }
    await openPatient(page, patient.person.givenName)

    await test.step('save, correct, save, reload, synchronise', async () => {
      await openConsultation(page)
      await recordEverything(page)
      await save(page)
      // Corrects what is already saved but not yet sent: the weight goes from 52 to 53 and the
      // first pulse from 88 to 86, and the server has to get one encounter with the later values
      // only.
      await openBoard(page, 'Observations')
      await field(page, 'Weight').fill('53')
      await openTemplate(page, 'Vitals')
      await field(page, 'Pulse').fill('86')
      await save(page)
      // The listener has to be there before the reload, which cannot finish while a question is
      // open.
      page.once('dialog', question => question.accept())
      await page.reload()
      // The server is still lost here, so the value can only come from the device.
      await expect(field(page, 'Pulse')).toHaveValue('86')
      await synchronise([
        {
          diagnoses: ['Bee sting, PRESUMED'],
          orders: ['Complete Blood Count', 'Bilirubin', 'X-Ray Chest, urgent'],
          values: [
            'Consultation Note: Swollen hand',
            'Pulse Abnormal: false',
            'Pulse: 86',
            'Pulse: 90',
            'Temperature Abnormal: true',
            'Temperature: 38.5',
            'Weight: 53',
          ],
        },
      ])
    })

    // What is left when the temperature, the weight and the Bilirubin test are taken back. The
    // abnormal flag goes with its temperature. The last step uses this again, to show that the
    // first encounter stays as it was.
    const corrected = {
      diagnoses: ['Bee sting, PRESUMED'],
      orders: ['Complete Blood Count', 'X-Ray Chest, urgent'],
      values: ['Consultation Note: Swollen hand', 'Pulse Abnormal: false', 'Pulse: 86', 'Pulse: 90'],
    }
    await test.step('the screen that was open during the push withdraws a test and clears values', async () => {
      await field(page, 'Temperature').clear()
      await openTemplate(page, 'Triage')
      await field(page, 'Weight').clear()
      await openBoard(page, 'Orders')
      await press(page, 'Remove Bilirubin')
      await save(page)
      await backToDashboard(page)
      await expect(page.getByRole('main')).toContainText('Bee sting')
      await synchronise([corrected])
    })

    await test.step('an earlier day', async () => {
      // The button with the location also opens the choice of the day.
      await page.getByRole('button', { name: /^OPD/ }).click()
      await page.getByRole('dialog').locator('input[type=date]').fill('2026-02-03')
      await press(page, 'OK')
      await expect(page.getByText('03 Feb 26').first()).toBeVisible()
      await openConsultation(page)
      await field(page, 'Pulse').fill('70')
      await openBoard(page, 'Orders')
      await expect(page.getByText('Order entry is NOT allowed in retrospective mode')).toBeVisible()
      await expect(page.getByRole('button', { name: 'Bilirubin' })).toBeDisabled()
      await save(page)
      // The earlier day gets an encounter of its own, after the corrected one, and without orders.
      await synchronise([corrected, { values: ['Pulse Abnormal: false', 'Pulse: 70'], orders: [] }])
      // Months count from zero, so 1 is February. An encounter without a time would give an
      // invalid date and fail.
      expect(new Date(added()[1]?.encounterDateTime ?? '')).toEqual(new Date(2026, 1, 3))
    })

    await page.getByRole('banner').getByRole('button', { expanded: false }).last().click()
    await expect(page.getByRole('dialog')).toContainText(
      /Documents are not kept on this device.*Entering data for 03 Feb 26/,
    )
    expect(exceptions).toEqual([])
  })
}
