/*
 * Tests a visit's page on a simulated clinical page with a sandbox hospital behind it. The
 * patient's dashboard is opened first where a test needs the uuid of an existing visit, and the
 * visit's address is then built from it. Some tests draw the page and read its text, others build
 * a controller on the opened inputs and ask it directly. Together they cover stepping between
 * visits, fresh history, the links of the header and the headings of sections.
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { cases } from '../../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import { platforms } from '../../../tests/device/testDevice'
import { VisitController } from './visitController'
import { VisitHeaderController } from './visitHeaderController'

const { tuberculosis } = cases

it.each([...platforms, 'online'] as const)(
  'on %s steps from the open visit to the one before, in its tab',
  async platform => {
    const { open, draw, page } = await aClinicalPage({ platform })
    // The newest comes first, so the open visit of today is at 0 and the one before at 1.
    const [today, earlier] = (await open(dashboardOf(tuberculosis))).visitHistory.visits
    // No tab has this name, so the controller has to fall back on a tab of its own choice.
    await open(dashboardOf(tuberculosis, `/visit/${today?.uuid}/No such tab`))
    draw()
    // A single date, since an open visit has no stop date.
    await screen.findByRole('heading', { name: /^\d\d \w{3} \d\d \(OPD\)$/ })
    expect(screen.getByTitle('Current Visit')).toBeDefined()
    // Diagnoses and lab results, which a device keeps without their visits.
    expect(screen.queryAllByText('Of all visits, not only of this one.')).toHaveLength(platform === 'online' ? 0 : 2)
    // Today's visit is at position 0, and a step to -1 finds no entry.
    expect(screen.getByRole('button', { name: 'Next visit' })).toHaveProperty('disabled', true)
    // Leaves the tab chosen at the start, so that the check below can tell a kept tab from the
    // default one.
    await userEvent.click(screen.getAllByText('Pregnancy')[0] as HTMLElement)
    await userEvent.click(screen.getByRole('button', { name: 'Previous visit' }))
    // Two dates now: the earlier visit has ended.
    await screen.findByRole('heading', { name: /^\d\d \w{3} \d\d - \d\d \w{3} \d\d \(OPD\)$/ })
    expect(page.navigation.parameters).toMatchObject({ visitUuid: earlier?.uuid, tab: 'Pregnancy' })
    expect(screen.queryByTitle('Current Visit')).toBeNull()
  },
)

it('opens a visit that has begun since the patient was opened', async () => {
  const { open, page, device } = await aClinicalPage()
  // Opened once before the visit begins, so that a history kept from this first opening would lack
  // it.
  await open(dashboardOf(cases.child))
  const begun = device.server.hospital.visits.open({ patientUuid: cases.child.uuid, type: 'OPD', start: new Date() })
  const visit = new VisitController(page, await open(dashboardOf(cases.child, `/visit/${begun.uuid}`)))
  // A visit missing from the history would give undefined, false and false. The new one is the
  // newest, so it has a previous visit but no next.
  expect([visit.visitHistoryEntry?.uuid, visit.hasNext(), visit.hasPrevious()]).toEqual([begun.uuid, false, true])
})

it('leads to the dashboard and into the consultation of the same enrolment', async () => {
  const { enrol, open, page } = await aClinicalPage()
  const query = `?enrollment=${enrol(tuberculosis)}`
  const [today] = (await open(dashboardOf(tuberculosis))).visitHistory.visits
  const inputs = await open(dashboardOf(tuberculosis, `/visit/${today?.uuid}${query}`))
  // Only records the addresses: the page stays where it is, so both calls start from the same
  // parameters.
  const follow = vi.spyOn(page.navigation, 'follow').mockReturnValue()
  const header = new VisitHeaderController(page, inputs)
  header.gotoPatientDashboard()
  header.openConsultation()
  // Just the first argument of each call is compared; the option for a new window is not. Both
  // addresses must carry the enrolment's query.
  expect(follow.mock.calls.map(([address]) => address)).toEqual([
    `#${dashboardOf(tuberculosis, query)}`,
    `#${dashboardOf(tuberculosis, `/concept-set-group/observations${query}`)}`,
  ])
})

it('heads a section as its own settings say, and else as the section does', async () => {
  // This control takes a heading from title in its settings, the drugs below from translationKey,
  // so each is tried with and without its own.
  const orders = { type: 'order', title: 'Orders', config: { orderType: 'Radiology Order' } }
  const drugs = { type: 'treatment', title: 'Drugs', config: {} }
  const sections = [
    orders,
    { ...orders, config: { ...orders.config, title: 'X-rays' } },
    drugs,
    { ...drugs, config: { translationKey: 'To take home' } },
  ]
  const files = { 'visit.json': { own: { title: 'Own', displayByDefault: true, sections } } }
  const { open, draw } = await aClinicalPage({ files })
  const [today] = (await open(dashboardOf(tuberculosis))).visitHistory.visits
  await open(dashboardOf(tuberculosis, `/visit/${today?.uuid}/Own`))
  draw()
  // The last section's heading is awaited, because the headings are then read only once.
  await screen.findByRole('heading', { name: 'To take home' })
  const headings = [...document.querySelectorAll('.control h2')].map(({ textContent }) => textContent)
  // Counted from the end, so that other headings ahead of the four sections do not matter.
  expect(headings.slice(-4)).toEqual(['Orders', 'X-rays', 'Drugs', 'To take home'])
})
