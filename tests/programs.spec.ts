import type { Page } from '@playwright/test'
import { expectPatient, openPatient, reachPatientList } from './clinicalSteps'
import { addFreeTextDiagnosis, backToDashboard, openBoard, openConsultation, save } from './consultation/steps'
import { platforms } from './platforms'
import { expect, test } from './sandbox'

const PATIENT = 'Meera'

const section = (page: Page) =>
  page.locator('.control').filter({ has: page.getByRole('heading', { name: 'Programs' }) })
const openPrograms = (page: Page) => section(page).getByRole('button', { name: 'Programs' }).click()
const form = (page: Page, name: string) => page.getByRole('form', { name })

async function enrol(page: Page, program: string, state?: string) {
  const entry = form(page, 'Enrol in a program')
  if (!(await entry.isVisible())) await page.getByRole('button', { name: 'Enrol in a program' }).click()
  await entry.getByLabel('Program:').selectOption(program)
  if (state) await entry.getByLabel('State:').selectOption(state)
  await entry.getByLabel('Start date:').fill('2026-10-01')
  await entry.getByLabel('Case worker').fill('Hema Rawal')
  await entry.getByLabel('Register number').fill('2026/77')
  await entry.getByLabel('First seen').fill('2026-09-28')
  await entry.getByLabel('Referred by').selectOption('Health Post')
  await entry.getByRole('button', { name: 'Enrol' }).click()
  await expect(form(page, program)).toContainText('Register number : 2026/77')
}

async function change(page: Page, program: string, edit: (row: ReturnType<typeof form>) => Promise<unknown>) {
  const row = form(page, program)
  await row.getByRole('button', { name: 'Edit' }).click()
  await edit(row)
  await row.getByRole('button', { name: 'Save' }).click()
  await expect(row.getByRole('button', { name: 'Save' })).toBeHidden()
}

for (const platform of [...platforms, 'online'] as const) {
  const name = platform === 'online' ? 'online client' : platform.name

  test(`${name}: a patient is enrolled, moved through states, ended and taken out again`, async ({ page, sandbox }) => {
    test.slow()
    await reachPatientList(page, sandbox, platform)
    await openPatient(page, PATIENT)
    await expect(section(page)).toContainText('never been enrolled')
    await openPrograms(page)
    await enrol(page, 'Tuberculosis', 'Awaiting Sputum Result')
    const row = form(page, 'Tuberculosis')
    await change(page, 'Tuberculosis', editor => editor.getByLabel('State:').selectOption('Interrupted'))
    page.once('dialog', question => question.accept())
    await row.getByRole('button', { name: 'Remove Interrupted' }).click()
    await expect(row).toContainText('State : Awaiting Sputum Result')
    await change(page, 'Tuberculosis', async editor => {
      await editor.getByLabel('State:').selectOption('Intensive Phase')
      await editor.getByLabel('Register number').clear()
    })
    await expect(row).toContainText('Register number : Case worker : Hema Rawal')

    await enrol(page, 'Nutrition Support')
    await change(page, 'Nutrition Support', editor => editor.getByLabel('Outcome:').selectOption('Recovered'))
    await enrol(page, 'Safe Motherhood')
    await form(page, 'Safe Motherhood').getByRole('button', { name: 'Delete' }).click()
    await page.getByLabel('Reason to delete the program').fill('Meant for her mother')
    await form(page, 'Safe Motherhood').getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'delete' }).click()
    await expect(form(page, 'Safe Motherhood')).toBeHidden()

    await page.goBack()
    await expect(section(page)).toContainText(
      /Active\s*Tuberculosis.*First seen : 28 Sep 26.*Ended\s*Nutrition Support Treatment.*Outcome : Recovered/,
    )
    await expect(section(page).getByRole('img')).toHaveAccessibleName(
      /^1 Oct26 \| Awaiting Sputum Result,.*\| Intensive Phase$/,
    )
    await expect(section(page)).not.toContainText('Safe Motherhood')

    await openPrograms(page)
    await row.getByRole('link', { name: 'Tuberculosis Dashboard' }).click()
    await expect(section(page)).toContainText('Tuberculosis')
    await expect(section(page)).not.toContainText('Nutrition Support')
    await openConsultation(page)
    await openBoard(page, 'Diagnosis')
    await addFreeTextDiagnosis(page, 'Cough of three weeks')
    await save(page)
    await backToDashboard(page)
    if (platform !== 'online') await page.getByRole('button', { name: 'Sync' }).click()
    const { encounters, enrolments, population } = sandbox.server.hospital
    const [enrolment] = enrolments.of(population.uuidAt(1))
    await expect
      .poll(() => encounters.of(population.uuidAt(1))[0]?.context)
      .toEqual({ patientProgramUuid: enrolment?.uuid })
    if (platform === 'online') return

    // On a silent network, and then without one, the patient stands and no veil stays.
    const release = sandbox.server.faults.hold('*/openmrs/*')
    await openPrograms(page)
    await expectPatient(page, PATIENT)
    await expect(page.getByRole('main')).toContainText('Date of Birth')
    await expect(page.locator('#overlay.shown')).toHaveCount(0)
    await expect(page.getByText('Enrol in a program')).toBeHidden()
    release()
    await platform.leaveHospital(sandbox)
    await page.reload()
    await expect(page.getByRole('main')).toContainText(/Date of Birth.*Programs need the server/)
    await expect(page.locator('#overlay.shown')).toHaveCount(0)
  })
}

test.describe('by touch', () => {
  test.use({ hasTouch: true, viewport: { width: 800, height: 1280 } })

  test('the timeline names a state, and the dashboard lists the states where it is configured so', async ({
    page,
    sandbox,
  }) => {
    const patientUuid = sandbox.server.hospital.population.uuidAt(0)
    const config = { programDisplayControl: { showProgramStateInTimeline: false } }
    sandbox.server.faults.add({ request: '/implementation_config/*/clinical/app.json', status: 200, body: { config } })
    await reachPatientList(page, sandbox, 'online')
    await page.goto(
      `${sandbox.address}/online/clinical/index.html#/programs/patient/${patientUuid}/consultationContext`,
    )
    const row = form(page, 'Tuberculosis')
    await row.getByRole('img').getByText('Continuation Phase').tap()
    await expect(page.getByRole('tooltip')).toHaveText('10 Nov26 | Continuation Phase')
    await row.getByRole('link', { name: 'Tuberculosis Dashboard' }).tap()
    await expect(section(page).getByRole('row')).toHaveText([
      /^State/,
      /^Awaiting Sputum Result/,
      /^Intensive Phase/,
      /^Continuation Phase\s*10 Nov 26$/,
    ])
  })
})
