import { resolve } from 'node:path'
import { test } from '../sandbox'
import { enterHost, logIn } from '../steps'
import { BUILDS, type Stop, shortWayOf } from './stops'
import { Tour } from './tour'

/** Another hospital's configuration: its own tabs, names, patterns, rules, layouts and lists, and no texts. */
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
