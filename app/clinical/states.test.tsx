import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, it, vi } from 'vitest'
import { cases } from '../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../tests/device/clinicalPage'
import { pressAt } from '../../tests/device/pressAt'
import { platforms } from '../../tests/device/testDevice'
import { CONSULTATION_BOARDS } from './clinicalAppConfigService'
import { patientsLink } from './header/backLinks'
import { DASHBOARD, SEARCH, VISIT } from './routing'
import { VisitHeaderController } from './visit/visitHeaderController'

const { child, inpatient, tuberculosis } = cases
const heading = () => screen.getByRole('heading', { level: 1 }).textContent

describe('addresses', () => {
  it('keep what is loaded while encounter and enrolment stay the same, however they are written', async () => {
    const { enrol, open } = await aClinicalPage()
    const first = await open(dashboardOf(child))
    const same = await open(dashboardOf(child, '?encounterUuid=active&programUuid=null&enrollment=null'))
    const otherTab = await open(dashboardOf(child, '?currentTab=DASHBOARD_TAB_TRENDS_KEY'))
    const enrolled = await open(dashboardOf(child, `?enrollment=${enrol(child)}`))
    const isKept = ({ visitConfig }: typeof first) => visitConfig === first.visitConfig
    expect([same, otherTab, enrolled].map(isKept)).toEqual([true, true, false])
  })

  it('keep the name of the configuration, in the way back to the patients too', async () => {
    const { open, page } = await aClinicalPage({ files: { 'extension-ward.json': {} } })
    await open(`/ward/patient/${child.uuid}/dashboard`)
    expect(patientsLink.url).toBe('#/ward/patient/search')
    expect(page.clinicalAppConfigService.getAllConsultationBoards()).toEqual([])
    expect(page.clinicalAppConfigService.getConsultationBoardLink()).toBe(
      `/ward/patient/${child.uuid}/dashboard/consultation`,
    )
  })

  it.each([
    ['', '?encounterUuid=active'],
    [
      '?programUuid=tb&enrollment=first&dateEnrolled=2026-01-01',
      '?programUuid=tb&enrollment=first&dateEnrolled=2026-01-01',
    ],
  ])('lead from the dashboard with "%s" to the default board', async (query, boardQuery) => {
    const { enrol, open, page } = await aClinicalPage()
    const enrolment = enrol(child)
    await open(dashboardOf(child, query.replace('first', enrolment)))
    expect(page.clinicalAppConfigService.getConsultationBoardLink()).toBe(
      dashboardOf(child, `/concept-set-group/observations${boardQuery.replace('first', enrolment)}`),
    )
  })

  it('lead a person who may open only some of the boards to these, from the dashboard and from a visit', async () => {
    const board = { extensionPointId: CONSULTATION_BOARDS, type: 'link' }
    const forOthers = { ...board, requiredPrivilege: 'app:clinical:other' }
    const files = {
      'extension.json': {
        findings: { ...forOthers, url: 'concept-set-group/observations', default: true },
        summary: { ...forOthers, url: 'consultation' },
        drugs: { ...board, url: 'treatment', extensionParams: { tabConfigName: 'longTermMedicines' } },
      },
    }
    const { open, page } = await aClinicalPage({ files })
    const { visitHistory, ...inputs } = await open(dashboardOf(tuberculosis))
    const route = dashboardOf(tuberculosis, '/treatment?encounterUuid=active&tabConfigName=longTermMedicines')
    expect(page.clinicalAppConfigService.getConsultationBoardLink()).toBe(route)
    const follow = vi.spyOn(page.navigation, 'follow').mockReturnValue()
    new VisitHeaderController(page, { ...inputs, visitHistory }).openConsultation({ inNewWindow: true })
    expect(follow).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/\/treatment\?.*tabConfigName/), {
      inNewWindow: true,
    })
  })
})

describe.each([...platforms, 'online'] as const)('on %s', platform => {
  it('knows an active visit online only, and gives a visit page the summary of its own visit', async () => {
    const { open, page } = await aClinicalPage({ platform })
    const { visitHistory, visitSummary } = await open(dashboardOf(tuberculosis))
    const [today, earlier] = visitHistory.visits
    const active = platform === 'online' ? today?.uuid : undefined
    expect([visitHistory.visits.length, visitHistory.activeVisit?.uuid, visitSummary?.uuid]).toEqual([
      5,
      active,
      active,
    ])
    const onVisit = await open(dashboardOf(tuberculosis, `/visit/${earlier?.uuid}`))
    expect([page.navigation.current, onVisit.visitSummary?.uuid]).toEqual([VISIT, earlier?.uuid])
  })

  it("opens no patient's visit under another's name", async () => {
    const { open, page, errors, exceptions } = await aClinicalPage({ platform })
    const [stay] = (await open(dashboardOf(inpatient))).visitHistory.visits
    await expect(open(dashboardOf(child, `/visit/${stay?.uuid}/General`))).rejects.toBeDefined()
    expect(page.navigation.parameters.patientUuid).toBe(inpatient.uuid)
    expect(errors()).toEqual([
      platform === 'online' ? 'This patient has no such visit.' : 'This visit is not on this device.',
    ])
    expect(exceptions).toEqual([])
  })
})

it("opens no patient's observation or enrolment under another's name", async () => {
  const { device, enrol, open, page, errors, exceptions } = await aClinicalPage()
  const [finding] = device.server.hospital.encounters.of(inpatient.uuid).flatMap(each => each.observations ?? [])
  await open(dashboardOf(child))
  for (const foreign of [`/observation/${finding?.uuid}`, `?enrollment=${enrol(inpatient)}`])
    await Promise.allSettled([open(dashboardOf(child, foreign))])
  expect([page.navigation.current, page.navigation.parameters.enrollment]).toEqual([DASHBOARD, undefined])
  expect(errors()).toEqual(['This encounter belongs to another patient.', 'This patient has no such enrolment.'])
  expect(exceptions).toEqual([])
})

it('lets a device refuse an enrolment that the server denies, and open one about which nobody can be asked', async () => {
  const { device, enrol, open, page, errors, exceptions } = await aClinicalPage({ platform: 'chrome-app' })
  const opens = async (enrollment: string) => {
    await Promise.allSettled([open(dashboardOf(child, `?enrollment=${enrollment}`))])
    return page.navigation.parameters.enrollment === enrollment
  }
  expect([await opens(enrol(child)), await opens(enrol(inpatient))]).toEqual([true, false])
  expect(errors()).toEqual(['This patient has no such enrolment.'])
  const told = vi.fn()
  page.http.onFailure(({ status }) => told(status))
  const faults = { gone: { cut: true }, loggedOut: { status: 401 }, silent: { until: new Promise(() => undefined) } }
  for (const [enrollment, fault] of Object.entries(faults)) {
    device.server.faults.add({ request: '*/zanvikprogramenrollment', times: 1, ...fault })
    expect(await opens(enrollment)).toBe(true)
  }
  expect(told).not.toHaveBeenCalledWith(401)
  expect(exceptions).toEqual([])
})

describe('a move that fails', () => {
  it.each([
    ['another patient', tuberculosis],
    ['the patient who is still open', child],
  ])('after it was given up for %s disturbs nothing', async (_, wanted) => {
    const { device, open, page, errors } = await aClinicalPage()
    await open(dashboardOf(child))
    let giveUp = () => {}
    const until = new Promise<void>(resolve => (giveUp = resolve))
    const request = `*/v1/patient/${inpatient.uuid}`
    device.server.faults.add({ request, until, cut: true })
    const asked = vi.spyOn(page.patientService, 'getPatient')
    const givenUp = Promise.allSettled([open(dashboardOf(inpatient))])
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    const isCovered = () => document.querySelector('body > .shown') !== null
    expect(isCovered()).toBe(true)
    await page.navigation.go(DASHBOARD, { patientUuid: wanted.uuid })
    await vi.waitFor(() => expect(isCovered()).toBe(false))
    giveUp()
    await givenUp
    expect([page.navigation.parameters.patientUuid, errors()]).toEqual([wanted.uuid, []])
  })

  it.each([
    ['chrome-app', { uuid: 'seen-elsewhere' }, "This patient's record is not on this device."],
    ['online', inpatient, 'This cannot be opened, because the server does not answer.'],
  ] as const)('on %s says why, and leaves the open screen at work', async (platform, wanted, sentence) => {
    const { device, open, draw, page, errors, exceptions } = await aClinicalPage({ platform })
    await open(dashboardOf(child))
    draw()
    await screen.findByRole('button', { name: 'More tabs' })
    const bringServer = device.server.faults.add({ request: '*/v1/patient/*', cut: true })
    window.location.hash = dashboardOf(wanted)
    await vi.waitFor(() => expect(errors()).toEqual([sentence]))
    expect([heading(), window.location.hash]).toEqual(['Sanu Bohara (ZAN100001)', expect.stringContaining(child.uuid)])
    bringServer()
    await userEvent.click(screen.getAllByText('Ward')[0] as HTMLElement)
    await vi.waitFor(() => expect(page.navigation.parameters.currentTab).toBe('DASHBOARD_TAB_WARD_KEY'))
    expect([page.navigation.current, errors(), exceptions]).toEqual([DASHBOARD, [], []])
  })

  it('to a screen of another configuration leaves the open one its own', async () => {
    const { device, open, page } = await aClinicalPage()
    await open(dashboardOf(child))
    const boards = page.clinicalAppConfigService.getAllConsultationBoards()
    device.server.faults.add({ request: `*/v1/patient/${child.uuid}`, cut: true })
    await expect(open(`/programs/patient/${child.uuid}/consultationContext`)).rejects.toBeDefined()
    expect(page.clinicalAppConfigService.getAllConsultationBoards()).toEqual(boards)
  })

  it('shows the patients when the page was opened for somebody who is not on the device', async () => {
    const { open, page, errors } = await aClinicalPage({ platform: 'android' })
    await expect(open(dashboardOf({ uuid: 'seen-elsewhere' }))).rejects.toBeDefined()
    await vi.waitFor(() => expect(errors()).toEqual(["This patient's record is not on this device."]))
    expect(page.navigation.current).toBe(SEARCH)
  })
})

it("takes what was said of one patient off the next patient's dashboard", async () => {
  const { errors, open, page } = await aClinicalPage()
  await open(dashboardOf(child))
  page.messagingService.showMessage('error', 'Her prescription was refused')
  await open(dashboardOf(child, '?currentTab=DASHBOARD_TAB_TRENDS_KEY'))
  expect(errors()).toEqual(['Her prescription was refused'])
  await open(dashboardOf(inpatient))
  expect(errors()).toEqual([])
})

it('goes from patient to patient without the enrolment of the last', async () => {
  const { enrol, open, draw, page } = await aClinicalPage()
  await open(dashboardOf(tuberculosis))
  await open(dashboardOf(child))
  await open(dashboardOf(inpatient, `?programUuid=tb&enrollment=${enrol(inpatient)}&dateEnrolled=2026-01-01`))
  draw()
  const previous = await screen.findByRole('button', { name: 'Previous patient' })
  expect(screen.getByRole('button', { name: 'Next patient' })).toHaveProperty('disabled', true)
  const start = Date.now()
  pressAt(previous, start)
  await vi.waitFor(() => expect(heading()).toContain('Sanu Bohara'))
  // The second press of a double one doesn't lead past her.
  pressAt(screen.getByRole('button', { name: 'Previous patient' }), start + 300)
  expect(page.router.globals.transition?.to().name).toBeUndefined()
  const { programUuid, enrollment, dateEnrolled } = page.navigation.parameters
  expect([programUuid, enrollment, dateEnrolled]).toEqual([undefined, undefined, undefined])

  await userEvent.click(screen.getByRole('button', { name: 'Another patient' }))
  await userEvent.type(screen.getByRole('searchbox'), '100004')
  const found = await screen.findByRole('link', { name: 'Birkha Damai (ZAN100004)' })
  expect(found.getAttribute('href')).toBe(`#${dashboardOf(tuberculosis)}`)
})

it('tells recent patients apart who have one name and no number yet', async () => {
  const { open, draw, page } = await aClinicalPage()
  for (const patient of [child, tuberculosis, inpatient]) await open(dashboardOf(patient))
  const { currentUser } = page.session
  for (const { uuid } of [child, tuberculosis])
    currentUser?.addToRecentlyViewed({ uuid, name: 'Maya Damai', identifier: '' })
  draw()
  await userEvent.click(await screen.findByRole('button', { name: 'Another patient' }))
  const names = () => screen.getAllByRole('link', { name: /Damai|Khatri/ }).map(({ textContent }) => textContent)
  await vi.waitFor(() =>
    expect(names()).toEqual([
      'Dambar Khatri (ZAN100002)',
      expect.stringMatching(/^Maya Damai35 y · Male · /),
      expect.stringMatching(/^Maya Damai2 y · Female · /),
    ]),
  )
})
