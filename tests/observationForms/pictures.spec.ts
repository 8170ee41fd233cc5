import { addCases, cases } from '../../sandbox/server/hospital/cases'
import { openPatient, openTab, reachPatientList } from '../clinicalSteps'
import { button } from '../roles'
import { expect, test } from '../sandbox'

test('the gallery shows an X-ray and its report, and takes an impression', async ({ page, sandbox }) => {
  addCases(sandbox.server.hospital)
  await reachPatientList(page, sandbox, 'online')
  await openPatient(page, cases.inpatient.person.identifier)
  await openTab(page, 'Ward')
  const opener = button(page.getByRole('row', { name: 'From the current visit' }), 'X-Ray Chest')
  // A double press opens the viewer, whose way back has the focus first.
  await opener.focus()
  for (const _ of [1, 2]) await page.keyboard.press('Enter')
  const viewer = page.getByRole('dialog', { name: 'Dambar Khatri (ZAN100002)' })
  const [picture, paper] = [
    viewer.getByRole('img', { name: 'X-Ray Chest' }),
    viewer.getByRole('link', { name: 'open Document' }),
  ]
  await expect(viewer).toContainText(/Prakash Dhami.*\d\d \w+ \d\d .*\(1 of 2\)/)
  if (await paper.isVisible()) await page.keyboard.press('ArrowRight')
  await expect(picture).toHaveJSProperty('naturalWidth', 640)

  await button(viewer, 'Impressions').dblclick()
  await viewer.getByRole('textbox').fill('Clearing')
  await page.keyboard.press('ArrowLeft')
  await button(viewer, 'Add').click()
  await expect(viewer.getByRole('complementary')).toContainText(/\w \(.*\): Clearing/)
  await expect(viewer.getByTitle('has impression')).toBeVisible()

  await button(viewer, 'Next').click()
  await expect(paper).toHaveAttribute('href', /document_images\/samples\/report\.pdf$/)
  await expect(viewer.locator('iframe')).toBeVisible()
  await button(viewer, 'Next').click()
  sandbox.server.faults.add({ request: '*document_images*', cut: true })
  await button(viewer, 'Next').click()
  await expect(viewer).toContainText('This file is kept on the server and could not be fetched.')
  await page.keyboard.press('Escape')
  await expect(opener).toBeFocused()
})
