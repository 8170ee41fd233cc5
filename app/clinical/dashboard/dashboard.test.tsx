import { screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { cases } from '../../../sandbox/server/hospital/cases'
import { Chart, obs } from '../../../sandbox/server/hospital/cases/chart'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import type { DashboardTab } from '../tabs/clinicalDashboardConfig'
import { DashboardHeaderController } from './dashboardHeaderController'
import { PatientDashboardController } from './patientDashboardController'

const { child, tuberculosis } = cases
const DISEASE = { type: 'diseaseTemplate', title: 'Card', templateName: 'Tuberculosis Templates', displayOrder: 2 }
const PROFILE = { type: 'patientInformation', displayOrder: 1 }
const files = {
  'app.json': { config: { program: { showDetailsWithinDateRange: true } } },
  'dashboard.json': {
    first: { translationKey: 'First', displayByDefault: true, sections: [PROFILE] },
    second: { translationKey: 'Second', displayByDefault: true, sections: [PROFILE] },
    disease: { translationKey: 'Disease', sections: [PROFILE, DISEASE] },
  },
}

async function aPage() {
  const clinical = await aClinicalPage({ files })
  const show = async (route: string) => {
    const inputs = await clinical.open(route)
    const dashboard = new PatientDashboardController(clinical.page, inputs)
    const leave = dashboard.start()
    onTestFinished(leave)
    const tabs = inputs.dashboardConfig.tabs as readonly [DashboardTab, DashboardTab, DashboardTab]
    const types = () => dashboard.shown?.sectionGroups.flat().map(({ type }) => type)
    return { dashboard, leave, tabs, types, header: new DashboardHeaderController(clinical.page, inputs) }
  }
  return { ...clinical, show }
}

describe('the tab', () => {
  it.each([
    ['', 'First'],
    ['?currentTab=Second', 'Second'],
    ['?currentTab=Disease', 'First'],
  ])('of the address "%s" is %s, and is written into it without a step in the history', async (query, key) => {
    const { show, page } = await aPage()
    const { dashboard } = await show(dashboardOf(child, query))
    const steps = window.history.length
    await vi.waitFor(() => expect(window.location.hash).toContain(`currentTab=${key}`))
    expect([dashboard.shown?.tab.translationKey, window.history.length]).toEqual([key, steps])
    expect(page.navigation.parameters.currentTab).toBe(key)
  })

  it("is remembered for the next patient, without the last one's dates", async () => {
    const { show } = await aPage()
    const enrolled = await show(dashboardOf(tuberculosis, '?dateEnrolled=2026-01-01'))
    enrolled.header.showDashboard(enrolled.tabs[2])
    const startDates = ({ dashboard }: typeof enrolled) => dashboard.shown?.sectionGroups.flat()[0]?.startDate
    expect(startDates(enrolled)).toBe('2026-01-01')
    enrolled.leave()
    const next = await show(dashboardOf(child))
    expect([next.dashboard.shown?.tab, startDates(next)]).toEqual([files['dashboard.json'].disease, undefined])
    next.header.closeDashboard(next.tabs[2])
    expect(next.dashboard.shown?.tab.translationKey).toBe('First')
  })
})

describe('a disease template', () => {
  it('holds up no other section, and is dropped when it comes for a tab that was left', async () => {
    const { show, device } = await aPage()
    const { dashboard, header, tabs, types } = await show(dashboardOf(tuberculosis))
    const answer = device.server.faults.hold('*/diseaseTemplates')
    header.showDashboard(tabs[2])
    const left = dashboard.shown
    expect(types()).toEqual(['patientInformation'])
    header.showDashboard(tabs[1])
    answer()
    await vi.waitFor(() => expect(left?.templates.state).toBe('shown'))
    expect([dashboard.shown?.tab, types()]).toEqual([tabs[1], ['patientInformation']])
  })

  it('is named when it could not be loaded, and shows its latest forms, or all in its dialog', async () => {
    const { open, draw, device } = await aPage()
    await open(dashboardOf(tuberculosis))
    draw()
    device.server.faults.add({ request: '*/diseaseTemplates', cut: true, times: 1 })
    await userEvent.click((await screen.findAllByText('Disease'))[0] as HTMLElement)
    await screen.findByText('Missing here, because it could not be loaded: Card')
    await screen.findByText('Date of Birth')
    await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
    const title = await screen.findByRole('button', { name: 'Card' })
    const forms = (place: HTMLElement) =>
      within(place)
        .getAllByRole('heading', { level: 3 })
        .map(({ textContent }) => textContent.split(' ')[0])
    expect(forms(document.body)).toEqual(['Intake', 'Progress'])
    await userEvent.click(title)
    await vi.waitFor(() => expect(forms(screen.getByRole('dialog'))).toEqual(['Intake', ...Array(3).fill('Progress')]))
  })
})

it('leaves out the concepts that are to be ignored, but where a section names one itself', async () => {
  const section = (title: string, concept: string) => {
    const dashboardConfig = { conceptNames: [concept], numberOfVisits: 9 }
    return { type: title, title, isObservation: true, dashboardConfig }
  }
  const { open, draw } = await aClinicalPage({
    files: {
      'app.json': { config: { obsIgnoreList: ['Height'] } },
      'dashboard.json': {
        only: {
          displayByDefault: true,
          sections: [section('Desk', 'Registration Visit'), section('Growth', 'Height')],
        },
      },
    },
  })
  await open(dashboardOf(child))
  draw()
  const shown = async (title: string) => (await screen.findByText(title)).closest('.dashboard-section')?.textContent
  await vi.waitFor(async () => expect(await shown('Desk')).toContain('Weight'))
  expect(await shown('Desk')).not.toContain('Height')
  await vi.waitFor(async () => expect(await shown('Growth')).toContain('Height'))
})

it('shows what a synchronisation has brought that was asked for there', async () => {
  const { open, draw, device } = await aClinicalPage({ platform: 'chrome-app' })
  await open(dashboardOf(child))
  draw()
  await screen.findByText('10.4 kg')
  new Chart(device.server.hospital, child.person).consultation(0, { observations: [obs('Weight', 10.9)] })
  await userEvent.click(screen.getByRole('button', { name: 'Sync' }))
  await screen.findByText('10.9 kg', {}, { timeout: 10_000 })
  expect(screen.queryByText('10.4 kg')).toBeNull()
})

it.each([
  ['online', true],
  ['android', false],
] as const)("on %s the quick prints have the open visit's: %s", async (platform, hasVisit) => {
  const { open, page } = await aClinicalPage({ platform })
  const inputs = await open(dashboardOf(tuberculosis))
  const follow = vi.spyOn(page.navigation, 'follow').mockReturnValue()
  const { printList } = new DashboardHeaderController(page, inputs)
  printList.find(({ label }) => label === 'Print the open visit')?.print()
  const address = `#${dashboardOf(tuberculosis, `/visit/${inputs.visitHistory.visits[0]?.uuid}/General/print`)}`
  expect(printList[0]?.label).toBe('Print the summary')
  expect(follow.mock.calls).toEqual(hasVisit ? [[address, { inNewWindow: true }]] : [])
})

it('prints what the patient has for whom it was asked, and shows the next one meanwhile as on any screen', async () => {
  const weight = {
    type: 'weight',
    title: 'Weight',
    isObservation: true,
    dashboardConfig: { conceptNames: ['Weight'], numberOfVisits: 9 },
  }
  const sections = [PROFILE, DISEASE, weight, { type: 'visits', title: 'Visits' }]
  const { device, draw, enrol, open, page } = await aClinicalPage({
    files: {
      'dashboard.json': {
        card: { title: 'Card', displayByDefault: true, sections, printing: { title: 'PATIENT_INFORMATION_KEY' } },
      },
    },
  })
  const enrollment = enrol(child)
  for (const encounter of device.server.hospital.encounters.of(child.uuid))
    Object.assign(encounter, { context: { patientProgramUuid: enrollment } })
  const dashboard = new PatientDashboardController(page, await open(dashboardOf(tuberculosis)))
  const answer = device.server.faults.hold('*/diseaseTemplates')
  const printing = dashboard.print()
  await open(dashboardOf(child, `?enrollment=${enrollment}`))
  draw()
  // Links to the visits, which paper doesn't have.
  await screen.findAllByRole('button', { name: /^\d\d \w{3} \d\d/ })
  // Later than all else on the sheet, which must wait for it.
  setTimeout(answer, 1000)
  const frame = await vi.waitFor(() => document.querySelector('iframe') ?? expect.fail())
  expect(frame.srcdoc).toContain('<h1>Patient Information</h1>')
  expect(frame.srcdoc).toContain('Intake')
  expect(frame.srcdoc).not.toContain('<button')
  expect(frame.srcdoc.match(/[\d.]+ kg/g)).toEqual(['53 kg', '51.5 kg', '49 kg', '47.5 kg', '46 kg'])
  window.dispatchEvent(new MessageEvent('message', { source: frame.contentWindow, data: 'printed' }))
  await printing
})
