import { PUSH_QUEUE_DATABASE } from '../../app/common/offline/queue/queueDatabase'
import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { openPatient, reachPatientList } from '../clinicalSteps'
import { openBoard, openConsultation, save } from '../consultation/steps'
import { platforms } from '../platforms'
import { press } from '../roles'
import { expect, test } from '../sandbox'
import { loseServer } from '../steps'
import { newDrugOrders } from './records'
import { addFreeText, field, form, pressAdd, reviseDose, savedLine } from './steps'

const { person, uuid } = cases.treated

/** Runs in the page: the events that wait or have failed. */
const countQueued = (database: string) =>
  new Promise((resolve, reject) => {
    const opening = indexedDB.open(database)
    opening.onerror = () => reject(opening.error)
    opening.onsuccess = () => {
      const counting = opening.result.transaction('items').objectStore('items').count()
      counting.onsuccess = () => resolve(counting.result)
      opening.result.close()
    }
  })

for (const platform of platforms) {
  test(`prescribing on the ${platform.name} without a network`, async ({ page, sandbox }) => {
    test.slow()
    const { server } = sandbox
    addCases(server.hospital, [cases.treated])
    const atServer = newDrugOrders(server, uuid)
    await reachPatientList(page, sandbox, platform)
    loseServer(server)
    await openPatient(page, person.familyName)
    await openConsultation(page)

    await test.step('what needs the server says so', async () => {
      await openBoard(page, 'Long-term drugs')
      await expect(form(page)).toContainText('The list of drugs needs the server')
      await expect(savedLine(page, 'Metformin')).toBeVisible()
      await openBoard(page, 'Medication')
      await page.getByLabel('Search', { exact: true }).fill('pneu')
      await expect(page.getByText('Order sets need the server')).toBeVisible()
      await field(page, 'Drug Name').fill('Ginger')
      await expect(form(page).getByText(/server/)).toBeVisible()
    })

    await test.step('two drugs are prescribed, and known after a reload', async () => {
      await addFreeText(page, 'Ginger tea')
      await addFreeText(page, 'Honey')
      await save(page)
      await page.reload()
      await expect(savedLine(page, 'Ginger tea')).toContainText(/Not sent yet.*started on \d\d \w+ \d\d · until \d\d/)
      await addFreeText(page, 'Ginger tea')
      await expect(page.getByRole('dialog')).toContainText('is conflicting with drug order')
    })

    await test.step('one is corrected and one withdrawn; one from the server is stopped and one revised', async () => {
      await press(page.getByRole('dialog'), 'Revise')
      await field(page, 'Dose').fill('2')
      await pressAdd(page)
      await press(savedLine(page, 'Honey'), 'Stop')
      await press(savedLine(page, 'Doxycycline'), 'Stop')
      await reviseDose(page, savedLine(page, 'Metformin'), '2')
      await save(page)
      await expect(savedLine(page, 'Ginger tea')).toContainText('2 Tablet(s), Twice a day')
      for (const gone of ['Honey', 'Doxycycline']) await expect(savedLine(page, gone)).toHaveCount(0)
    })

    server.faults.clear()
    await test.step('"Sync" takes away the mark of what has been sent, and nothing that is typed', async () => {
      await expect(savedLine(page, 'Ginger tea')).toContainText('Not sent yet')
      await field(page, 'Drug Name').fill('Honey')
      await press(page, 'Sync')
      await expect(savedLine(page, 'Ginger tea')).not.toContainText('Not sent yet')
      await expect(field(page, 'Drug Name')).toHaveValue('Honey')
    })
    await expect
      .poll(atServer)
      .toEqual([
        'DISCONTINUE Doxycycline 100 mg Capsule',
        'NEW Ginger tea: 2 Tablet(s) Twice a day for 5 Day(s)',
        'REVISE Metformin 500 mg Tablet: 2 Tablet(s) Twice a day for 30 Day(s)',
      ])
    expect(
      server.journal
        .sentTo('zanvikencounter')
        .map(({ status }) => status)
        .filter(Boolean),
    ).toEqual([200])
    expect(await page.evaluate(countQueued, PUSH_QUEUE_DATABASE)).toBe(0)
  })
}
