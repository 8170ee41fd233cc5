import { resolve } from 'node:path'
import { openBoard } from '../consultation/steps'
import { expect } from '../expect'
import { watchPrinter } from '../printer'
import { expectMessage, save, search } from '../registration/steps'
import { test } from '../sandbox'
import { enterHost, logIn, loseServer } from '../steps'
import { addFreeText, newLines } from '../treatment/steps'
import { BUILDS, type Stop, shortWayOf } from './stops'
import { Tour } from './tour'

/** Another hospital's configuration: its own tabs, names, patterns, rules, layouts and lists, and a language of its own. */
test.use({ configuration: resolve('health_post_config'), patients: 3 })
test.describe.configure({ timeout: 900_000 })

const tab = (title: string, patient: string): Stop => ({
  page: 'clinical',
  state: 'patient.dashboard.show',
  address: `/default/patient/${patient}/dashboard`,
  builds: ['online client'],
  variant: title,
  tab: title,
})

for (const build of BUILDS) {
  test(`every state of the ${build} is fit to be seen with a health post's configuration`, async ({
    page,
    sandbox,
  }) => {
    const tour = new Tour(page, sandbox, build)
    await tour.begin()
    await page.goto(`${tour.root}${tour.isOnDevice ? '' : 'home/'}index.html`)
    if (build === 'tablet') await enterHost(page)
    await logIn(page, 'doctor', 'Doctor123')
    if (tour.isOnDevice) await page.getByRole('button', { name: 'OK' }).click({ timeout: 240_000 })
    await page.waitForURL(/#\/(dashboard|default)/)

    await tour.round('all states', () => tour.see(shortWayOf(build), 'at a health post', { afresh: true }))
    if (tour.isOnDevice) return
    const growth: Stop = {
      ...tab('Children', 'CHILD'),
      address: '/default/patient/CHILD/dashboard?currentTab=Children',
      tab: undefined,
    }
    await tour.round('its own tabs', () =>
      tour.see([growth, tab('Pictures', 'INPATIENT')], 'at a health post', { afresh: true }),
    )
  })
}

test('its own language, patterns, sections, layout, templates and rules hold for a child who is registered and seen', async ({
  page,
  context,
  sandbox,
}) => {
  test.setTimeout(300_000)
  const nextSheet = await watchPrinter(context)
  await page.goto(`${sandbox.address}/`)
  await page.getByLabel('Language').selectOption('ne')
  await logIn(page, 'doctor', 'Doctor123')
  await page.getByRole('button', { name: 'OK' }).click({ timeout: 240_000 })
  await page.getByRole('link', { name: 'People' }).click()
  await page.getByRole('link', { name: 'New patient' }).click()

  await page.locator('#givenName').fill('Tara')
  await page.locator('#familyName').fill('  ')
  await page.getByLabel('Gender').selectOption('Female')
  await page.getByLabel('Years').fill('8')
  await page.locator('#cityVillage').fill('Banjkot')
  const phone = page.getByLabel('Phone', { exact: false }).first()
  const refused = () => page.locator('input:invalid').evaluateAll(all => all.map(({ id }) => id))
  await phone.fill('call me please')
  await save(page)
  expect(await refused()).toEqual(['familyName', await phone.getAttribute('id')])
  await expect(page.getByRole('button', { name: 'सम्पर्क' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Living' })).toBeHidden()

  await page.locator('#familyName').fill('Negi')
  await phone.fill('(977) 12-34 56')
  await save(page)
  await expectMessage(page, 'सुरक्षित भयो')
  await page.getByRole('link', { name: 'Search' }).click()
  await search(page, 'Name', 'Tara')
  await page.getByRole('link', { name: 'Not Assigned' }).click()
  await page.getByRole('button', { name: 'Wristband' }).click()
  expect((await nextSheet()).text).toMatch(/^Tara Negi\s+, \S+ \S+, Female\s+OPD, Prakash Dhami \(doctor\)/)

  const patient = /patient\/([\w-]+)/.exec(page.url())?.[1]
  const board = `/default/patient/${patient}/dashboard/concept-set-group/observations`
  await page.goto(`${sandbox.address}/clinical/index.html#${board}`)
  await expect(page.getByRole('button', { name: 'Nutrition' })).toBeVisible()
  const temperature = page.getByLabel('Temperature').first()
  await temperature.fill('44')
  await temperature.press('Tab')
  await expectMessage(page, 'Is this temperature in °C?')
  await temperature.fill('37')
  await temperature.press('Tab')
  await expect(page.locator('.messages')).toBeEmpty()

  loseServer(sandbox.server)
  await openBoard(page, 'Drugs')
  await addFreeText(page, 'Paracetamol')
  await expect(newLines(page)).toContainText('Paracetamol')
})
