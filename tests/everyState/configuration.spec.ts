import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { test as base, expect } from '../sandbox'
import { enterHost, logIn } from '../steps'
import { BUILDS, type Stop, shortWayOf, stopsOf } from './stops'
import { Tour } from './tour'

/** The least that a hospital can begin with. A device needs a bundle for each module, though it may be empty. */
const BARE = { modules: ['home', 'registration', 'clinical'], files: ['dashboard.json', 'visit.json'] }
/** Without these the online client opens too, but tells of each that it "does not exist". */
const ASKED_ONLINE = ['app.json', 'extension.json', 'medication.json']

const BROKEN = '{ "general": '

const test = base.extend({
  // biome-ignore lint/correctness/noEmptyPattern: fixtures are asked for by this pattern.
  configuration: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'zanvik-configuration-'))
    await use(folder)
    rmSync(folder, { recursive: true })
  },
})
test.use({ patients: 3 })
test.describe.configure({ timeout: 600_000 })

const stopAt = (tour: Tour, name: string) =>
  stopsOf(tour.build).find(({ state }) => `.${state}`.endsWith(`.${name}`)) as Stop
const messages = (tour: Tour) => tour.page.locator('.messages')

async function expectNamed(tour: Tour, state: string, file: string): Promise<void> {
  await tour.open(stopAt(tour, state), `with ${file} broken`, { afresh: true })
  await expect(messages(tour)).toContainText(file)
}

async function expectNamedBesideForm(tour: Tour, state: string, file: string): Promise<void> {
  await expectNamed(tour, state, file)
  await expect(tour.page.getByRole('button', { name: 'Save' }).first()).toBeVisible()
}

/** The page opens without them. Afterwards they are there, so that any message is a finding. */
async function lackOptionalFiles(tour: Tour, supply: (path: string, text: string) => void): Promise<void> {
  await tour.open(stopAt(tour, 'observations'), 'without the optional files', { afresh: true })
  await expect(messages(tour)).toContainText('does not exist')
  await expect(tour.page.getByRole('button', { name: 'Save' }).first()).toBeVisible()
  for (const file of ASKED_ONLINE) supply(`apps/clinical/${file}`, '{}')
  await tour.page.goto('about:blank')
}

async function breakOnline(tour: Tour): Promise<void> {
  const stopping = [...BARE.files, ...ASKED_ONLINE].map(file => ({ file, status: 200, body: BROKEN }))
  const missing = BARE.files.map(file => ({ file, status: 404, body: '' }))
  for (const { file, ...answer } of [...stopping, ...missing]) {
    const mend = tour.sandbox.server.faults.add({ request: `/zanvik_config/*/clinical/${file}`, ...answer })
    await expectNamed(tour, 'observations', `clinical/${file}`)
    mend()
  }
}

/** From the launcher. */
async function synchronise({ page }: Tour): Promise<void> {
  const outcome = () => page.evaluate(() => localStorage.getItem('syncOutcome'))
  const before = await outcome()
  await page.getByRole('button', { name: 'Sync' }).click()
  await expect.poll(async () => (await outcome()) !== before && (await outcome())?.includes('endedAt')).toBe(true)
}

/** A server that packs its bundles as the sandbox does refuses one with a broken file, and the device keeps its own. */
async function refuseBundle(tour: Tour, supply: (path: string, text: string) => void): Promise<void> {
  supply('apps/clinical/visit.json', BROKEN)
  await tour.open(stopAt(tour, 'dashboard'), 'before the synchronisation')
  await synchronise(tour)
  await expect(messages(tour)).toContainText('clinical/visit.json')
  await tour.see([stopAt(tour, 'dashboard.visit')], 'after a bundle was refused')
  supply('apps/clinical/visit.json', '{}')
}

/**
 * Another server may pack a broken file as text. The device keeps the one that it has; where it has none, no page may
 * keep it from getting the mended one.
 */
async function packBrokenFiles(tour: Tour): Promise<void> {
  const { page, sandbox } = tour
  const broken = { home: 'extension.json', registration: 'app.json', clinical: 'dashboard.json' }
  for (const [module, file] of Object.entries(broken))
    sandbox.server.faults.add({ request: `*/${module}/${module}.json`, status: 200, body: { [file]: BROKEN } })
  await tour.open(stopAt(tour, 'dashboard'), 'before the synchronisation')
  await synchronise(tour)
  await expect(messages(tour)).toContainText('clinical/dashboard.json')
  sandbox.server.faults.clear()
  await tour.see([stopAt(tour, 'patientsearch')], 'after a broken file was refused', { afresh: true })
  await expectNamed(tour, 'newpatient', 'registration/app.json')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(messages(tour)).toContainText('home/extension.json')
  await synchronise(tour)
}

for (const build of BUILDS) {
  test(`the ${build} opens every state with a bare configuration, and names a broken file`, async ({
    page,
    sandbox,
    configuration,
  }) => {
    const tour = new Tour(page, sandbox, build)
    const folder = join(String(configuration), 'openmrs')
    const supply = (path: string, text: string) => {
      const file = join(folder, path)
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, text)
    }
    for (const module of BARE.modules) mkdirSync(join(folder, 'apps', module), { recursive: true })
    for (const file of BARE.files) supply(`apps/clinical/${file}`, '{}')
    sandbox.server.hospital.properties.allowMultipleLoginLocation = 'false'
    await tour.begin()
    await page.goto(`${tour.root}${tour.isOnDevice ? '' : 'home/'}index.html`)
    if (build === 'tablet') await enterHost(page)
    await logIn(page, 'doctor', 'Doctor123')
    if (tour.isOnDevice) await page.getByRole('button', { name: 'OK' }).click({ timeout: 120_000 })
    await expect(page).toHaveURL(/#\/(dashboard|default)/)

    if (!tour.isOnDevice) await tour.round('without the optional files', () => lackOptionalFiles(tour, supply))
    await tour.round('bare', () => tour.see(shortWayOf(build), 'bare'))

    if (tour.isOnDevice) await tour.round('a bundle that is refused', () => refuseBundle(tour, supply))
    supply('apps/clinical/formConditions.js', BROKEN)
    supply('apps/registration/fieldValidation.js', BROKEN)
    await (tour.isOnDevice ? packBrokenFiles(tour) : breakOnline(tour))

    await expectNamedBesideForm(tour, 'observations', 'clinical/formConditions.js')
    if (tour.isOnDevice) await expectNamedBesideForm(tour, 'newpatient', 'registration/fieldValidation.js')
    // A tablet's texts are packed into its pages.
    if (build === 'tablet') return
    const [state, module] = tour.isOnDevice ? ['newpatient', 'registration'] : ['observations', 'clinical']
    supply(`i18n/${module}/locale_en.json`, BROKEN)
    // The browser app's worker answers with the texts that it has, and fetches those for the next page.
    await expect(async () => {
      await tour.open(stopAt(tour, state), 'with broken texts', { afresh: true })
      expect(await messages(tour).innerText()).toContain(`${module}/locale_en.json`)
    }).toPass({ timeout: 120_000 })
  })
}
