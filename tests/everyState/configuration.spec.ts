import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from '../sandbox'
import { endsSession, type Stop, stopsOf } from './stops'
import { Tour } from './tour'

const ALL_PATIENTS = {
  id: 'zanvik.clinical.patients.all',
  extensionPointId: 'org.zanvik.patient.search',
  type: 'config',
  extensionParams: { display: 'All patients' },
}

/** The least that a hospital can begin with. */
const BARE = {
  'clinical/app.json': {},
  'clinical/extension.json': { all: ALL_PATIENTS },
  'clinical/dashboard.json': { general: { translationKey: 'General', displayByDefault: true } },
  'clinical/visit.json': { general: { translationKey: 'General', displayByDefault: true, defaultSections: true } },
  'clinical/medication.json': {},
}

test.use({ patients: 12 })
test.describe.configure({ timeout: 600_000 })

test.describe('with a bare configuration', () => {
  test.use({
    // biome-ignore lint/correctness/noEmptyPattern: fixtures are asked for by this pattern.
    configuration: async ({}, use) => {
      const folder = mkdtempSync(join(tmpdir(), 'zanvik-configuration-'))
      for (const [name, content] of Object.entries(BARE)) {
        const file = join(folder, 'openmrs/apps', name)
        mkdirSync(dirname(file), { recursive: true })
        writeFileSync(file, JSON.stringify(content))
      }
      await use(folder)
      rmSync(folder, { recursive: true })
    },
  })

  test('every state of the online client opens', async ({ page, sandbox }) => {
    const tour = new Tour(page, sandbox, 'web')
    const loggedIn = stopsOf('web').filter(stop => !endsSession(stop))
    await tour.begin()
    await tour.round('all states', () => tour.see(loggedIn, 'bare'))
  })
})

test('a file of the configuration that is broken or missing is named', async ({ page, sandbox }) => {
  const tour = new Tour(page, sandbox, 'web')
  const forms = stopsOf('web').find(({ state }) => state.endsWith('.observations')) as Stop
  const broken = ['app.json', 'extension.json', 'dashboard.json', 'visit.json', 'medication.json', 'formConditions.js']
  const faults = [
    ...broken.map(file => ({ file, status: 200, body: '{ "general": ' })),
    ...['dashboard.json', 'visit.json'].map(file => ({ file, status: 404, body: '' })),
  ]
  await tour.begin()
  for (const { file, ...answer } of faults) {
    const mend = sandbox.server.faults.add({ request: `/zanvik_config/openmrs/apps/clinical/${file}`, ...answer })
    await tour.open(forms, file, { afresh: true })
    await expect.soft(page.locator('.messages')).toContainText(`clinical/${file}`)
    mend()
  }
})
