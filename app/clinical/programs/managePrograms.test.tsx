import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Account } from '../../../sandbox/server/hospital/accounts'
import { cases } from '../../../sandbox/server/hospital/cases'
import { programs, referrers } from '../../../sandbox/server/hospital/programs/catalogue'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import { pressAt } from '../../../tests/device/pressAt'
import { aDevice, asValues, type DevicePage, type TestDevice } from '../../../tests/device/testDevice'
import { Programs } from '../../common/displayControls/programs/Programs'
import { ServicesContext } from '../../common/page/screen'
import { ProgramService } from '../../common/strategies/shared/programService'
import { ConfirmBoxes } from '../../common/uiHelper/leaving/confirmBox'
import { DateUtil } from '../../common/util/dates/dateUtil'
import texts from '../../i18n/clinical/locale_en.json'
import { ManagePrograms } from './ManagePrograms'

const ENROLMENTS = '*/zanvikprogramenrollment'

let device: TestDevice
let page: DevicePage
let patient: { uuid: string }

beforeEach(async () => {
  const packedTexts = { base: { 'clinical/locale_en.json': texts }, custom: {} }
  device = await aDevice({
    platform: 'online',
    services: [{ programService: ProgramService }, asValues({ packedTexts })],
  })
  page = await device.logIn('doctor')
  await page.$zanvikTranslate.init({ app: 'clinical', shouldMerge: false })
  await page.appService.initApp('clinical')
  patient = { uuid: device.server.hospital.population.uuidAt(0) }
})
afterEach(cleanup)

const show = (Widget: typeof ManagePrograms | typeof Programs) =>
  render(
    <ServicesContext value={page}>
      <Widget patient={patient} />
      <ConfirmBoxes />
    </ServicesContext>,
  )

const form = (name: string) => within(screen.getByRole('form', { name }))
/** Not so soon after another one as to be the second press of a double one. */
const press = (name: string, inside: Pick<typeof screen, 'getByRole'> = screen) => {
  fireEvent.input(document.body)
  return userEvent.click(inside.getByRole('button', { name }))
}
const setDay = (input: HTMLElement, value: string) => fireEvent.change(input, { target: { value } })
const posts = () =>
  device.server.journal.requests.filter(({ method, path }) => method !== 'GET' && path.includes('enrollment'))
const errors = () => page.messagingService.messages.error.map(({ value }) => page.$zanvikTranslate.translate(value))
const atServer = (name: string) =>
  device.server.hospital.enrolments.of(patient.uuid).findLast(({ display }) => display === name)
const answerWith = (change: (enrolment: NonNullable<ReturnType<typeof atServer>>) => object[]) => {
  const enrolment = atServer('Tuberculosis')
  device.server.faults.add({
    request: `GET ${ENROLMENTS}`,
    status: 200,
    body: { results: enrolment && change(enrolment) },
  })
}

async function open() {
  show(ManagePrograms)
  await screen.findByRole('button', { name: 'Enrol in a program' })
}

async function edit() {
  await open()
  const row = form('Tuberculosis')
  await press('Edit', row)
  return row
}

/** Until the rows that the server has now stand. */
const saved = () =>
  waitFor(() => {
    expect(page.messagingService.messages.info).toHaveLength(1)
    expect(document.querySelector('[inert]')).toBeNull()
  })

async function enterEnrolment(program: string, caseWorker = 'Hema') {
  await press('Enrol in a program')
  const entry = form('Enrol in a program')
  if (program) await userEvent.selectOptions(entry.getByLabelText('Program:'), program)
  setDay(entry.getByLabelText('Start date:'), '2026-11-05')
  if (caseWorker) await userEvent.type(entry.getByLabelText('Case worker:'), caseWorker)
  return entry
}

async function fillIn(...entries: Parameters<typeof enterEnrolment>) {
  await open()
  return enterEnrolment(...entries)
}

describe('enrolling', () => {
  it('sends the filled attributes and a first state, once at a double press, also after an ended enrolment', async () => {
    const entry = await fillIn('Safe Motherhood')
    await userEvent.selectOptions(entry.getByLabelText('State:'), 'Antenatal Care')
    await userEvent.selectOptions(entry.getByLabelText('Referred by:'), 'Health Post')
    const release = device.server.faults.hold(`POST ${ENROLMENTS}`)
    await userEvent.dblClick(entry.getByRole('button', { name: 'Enrol' }))
    release()
    await saved()
    const start = expect.stringMatching(/^2026-11-05T00:00:00[+-]\d{4}$/)
    expect(posts().map(({ body }) => body)).toMatchObject([
      {
        dateEnrolled: start,
        states: [{ state: expect.any(String), startDate: start }],
        attributes: [{ value: 'Hema' }, { value: referrers[1]?.uuid }],
      },
    ])
    expect(screen.getByRole('region', { name: 'Active programs' }).textContent).toMatch(
      /^Active programsSafe Motherhood.*Referred by : Health Post.*State : Antenatal Care.*Tuberculosis/,
    )
    expect(form('Enrol in a program').getByLabelText('Case worker:')).toHaveProperty('value', '')
  })

  it('forgets the state of a program that was chosen before, and offers none that is retired', async () => {
    const entry = await fillIn('Tuberculosis')
    expect(entry.queryByText('Category III')).toBeNull()
    await userEvent.selectOptions(entry.getByLabelText('State:'), 'Interrupted')
    await userEvent.selectOptions(entry.getByLabelText('Program:'), 'Nutrition Support')
    await press('Enrol')
    await saved()
    expect(posts()[0]?.body).not.toHaveProperty('states')
  })

  it('may begin today, although the page stood open overnight', async () => {
    await open()
    const tomorrow = new Date(Number(device.time) + 24 * 3_600_000)
    device.time = tomorrow
    await press('Enrol in a program')
    const day = DateUtil.getDateWithoutTime(tomorrow)
    expect(form('Enrol in a program').getByLabelText('Start date:')).toHaveProperty('max', day)
  })

  it.each([
    ['without a program', '', 'Hema', ['Choose the program to enrol the patient in.']],
    ['a second time', 'Tuberculosis', 'Hema', ['The patient is already enrolled in this program.']],
    ['without a required attribute', 'Nutrition Support', '', []],
  ])('%s sends nothing', async (_, program, caseWorker, said) => {
    await fillIn(program, caseWorker)
    await press('Enrol')
    expect([posts(), errors()]).toEqual([[], said])
  })
})

describe('an active enrolment', () => {
  it.each(['Save', 'Cancel', 'Delete'])('is edited after a double press on "Edit" that ends on "%s"', async name => {
    await open()
    const row = form('Tuberculosis')
    const start = Date.now()
    fireEvent.input(document.body)
    pressAt(row.getByRole('button', { name: 'Edit' }), start)
    pressAt(row.getByRole('button', { name }), start + 200)
    await act(() => new Promise(resolve => setTimeout(resolve)))
    expect([posts(), row.queryByLabelText('Outcome:')]).toEqual([[], expect.anything()])
  })

  it('goes back as it was read when nothing is changed, with an answer and a state that are no longer on offer', async () => {
    const gone = { uuid: 'healer', display: 'Traditional Healer' }
    const state = { uuid: 'old', retired: true, concept: { display: 'Category II' } }
    answerWith(({ attributes, states, ...enrolment }) => {
      const [number, worker, seen, referrer] = attributes
      const changed = [
        { ...number, uuid: 'hidden', value: '1999/1', voided: true },
        number,
        worker,
        { ...seen, value: '2017-03-05T00:00:00.000+1400' },
        { ...referrer, value: gone },
      ]
      return [{ ...enrolment, attributes: changed, states: [{ ...states.at(-1), state }] }]
    })
    const row = await edit()
    const chosen = row.getAllByRole('option', { selected: true }).map(option => option.textContent)
    expect([chosen, row.queryByText('Defaulted')]).toEqual([
      ['Traditional Healer', 'Category II', 'Choose an outcome'],
      null,
    ])
    await press('Save')
    await waitFor(() => expect(posts()).toHaveLength(1))
    const { dateEnrolled, ...body } = (posts()[0]?.body ?? {}) as { dateEnrolled: string }
    expect(new Date(dateEnrolled.replace(/\d\d$/, ':$&'))).toEqual(new Date('2026-08-12T04:00:00Z'))
    expect(body).toMatchObject({
      states: [{ state }],
      dateCompleted: null,
      outcome: null,
      voided: false,
      attributes: [
        { uuid: atServer('Tuberculosis')?.attributes[0]?.uuid, value: '2026/130' },
        {},
        { value: '2017-03-05' },
        { value: 'healer' },
      ],
    })
  })

  it.each([
    ['org.openmrs.customdatatype.datatype.LocationDatatype', { uuid: 'ward', display: 'Ward 7' }, { value: 'ward' }],
    ['org.openmrs.Concept', { uuid: 'ward', display: 'Ward 7' }, { value: 'Ward 7', hydratedObject: 'ward' }],
    ['org.openmrs.Concept', 'Ward 7', { value: 'Ward 7', hydratedObject: 'ward' }],
  ])('shows and keeps an attribute of the type %s that comes as %j', async (datatypeClassname, value, sent) => {
    const concept = { answers: [{ uuid: 'ward', display: 'Ward 7' }] }
    const body = { results: [{ uuid: 'place', name: 'Place', datatypeClassname, concept }] }
    device.server.faults.add({ request: '*/programattributetype', status: 200, body })
    answerWith(one => [{ ...one, attributes: [{ uuid: 'saved', attributeType: { uuid: 'place' }, value }] }])
    const dashboard = show(Programs)
    expect((await screen.findByText('Place :')).parentElement?.textContent).toBe('Place : Ward 7')
    dashboard.unmount()
    const row = await edit()
    await press('Save')
    await waitFor(() => expect(posts()).toMatchObject([{ body: { attributes: [{ uuid: 'saved', ...sent }] } }]))
    await press('Cancel', row)
    expect(row.getByText('Place :').parentElement?.textContent).toBe('Place : Ward 7')
  })

  it('is saved without what is typed elsewhere, which stays and counts as unsaved', async () => {
    await fillIn('Safe Motherhood', 'Mina')
    await press('Edit', form('Tuberculosis'))
    await press('Enrol in a program')
    expect(page.session.unsaved).toBe(true)
    await press('Enrol in a program')
    const entry = form('Enrol in a program')
    await userEvent.clear(form('Tuberculosis').getByLabelText('Treatment supporter'))
    await press('Save')
    await saved()
    expect([entry.getByLabelText('Case worker:'), page.session.unsaved]).toMatchObject([{ value: 'Mina' }, true])
    await press('Enrol')
    await waitFor(() => expect(posts()).toHaveLength(2))
    await waitFor(() => expect(page.session.unsaved).toBe(false))
  })

  it('asks before another screen opens over what is typed, and only then', async () => {
    const mayLose = vi.spyOn(window, 'confirm').mockReturnValue(false)
    onTestFinished(() => mayLose.mockRestore())
    const { stateRegistry, stateService, globals } = page.router
    stateService.defaultErrorHandler(() => undefined)
    for (const name of ['programs', 'dashboard']) stateRegistry.register({ name })
    const go = (name: string) => act(() => stateService.go(name).catch(() => undefined))
    await open()
    await go('programs')
    await press('Edit', form('Tuberculosis'))
    await userEvent.clear(form('Tuberculosis').getByLabelText('Treatment supporter'))
    await go('dashboard')
    // "Cancel" brings back what stands behind the question for a reason.
    await press('Delete', form('Tuberculosis'))
    await go('dashboard')
    expect([globals.current.name, mayLose.mock.calls.length]).toEqual(['programs', 2])
    for (const _ of ['deletion', 'editor']) await press('Cancel', form('Tuberculosis'))
    await go('dashboard')
    expect([globals.current.name, mayLose.mock.calls.length]).toEqual(['dashboard', 2])
  })

  it('forgets outcome, start and attributes at "Cancel"', async () => {
    const row = await edit()
    await userEvent.selectOptions(row.getByLabelText('Outcome:'), 'Died')
    setDay(row.getByLabelText('Start date:'), '2026-01-01')
    await userEvent.clear(row.getByLabelText('Treatment supporter'))
    const before = atServer('Tuberculosis')
    for (const button of ['Cancel', 'Edit', 'Save']) await press(button, row)
    await saved()
    expect(atServer('Tuberculosis')).toEqual(before)
  })

  it('keeps what was typed through a refusal, and the second try sends one new state and voids an emptied attribute', async () => {
    const body = { error: { message: 'Invalid', fieldErrors: { states: [{ message: 'Not yet' }] } } }
    device.server.faults.add({ request: `POST ${ENROLMENTS}/*`, status: 400, body, times: 1 })
    const row = await edit()
    await userEvent.selectOptions(row.getByLabelText('State:'), 'Follow-Up')
    await userEvent.clear(row.getByLabelText('Treatment supporter'))
    await press('Save')
    await waitFor(() => expect(errors()).toContain('Not yet'))
    await press('Save')
    await saved()
    expect(posts()[1]?.body).toMatchObject({
      states: [{}, {}, {}, { state: { uuid: expect.any(String) }, startDate: null }],
      attributes: [{}, {}, {}, {}, { uuid: expect.any(String), voided: true }],
    })
    expect([errors(), screen.getByRole('form', { name: 'Tuberculosis' }).textContent]).toEqual([
      [],
      expect.stringMatching(/Treatment supporter : State : Follow-Up/),
    ])
  })

  it.each([
    ['State:', 'Follow-Up', 'The new state cannot start before the current one (10 Nov 26)'],
    ['Outcome:', 'Cured', 'The program cannot end before its current state started (10 Nov 26)'],
  ])('back-dated, takes a %s only after the day on which its state began', async (field, choice, said) => {
    const row = await edit()
    await userEvent.selectOptions(row.getByLabelText(field), choice)
    page.retrospectiveEntryService.resetRetrospectiveEntry('2026-11-10')
    await press('Save')
    expect([posts(), errors()]).toEqual([[], [said]])
    page.retrospectiveEntryService.resetRetrospectiveEntry('2026-11-12')
    await press('Save')
    await saved()
    // Without its offset the server would take it for another hour, and perhaps another day.
    expect(JSON.stringify(posts()[0]?.body)).toMatch(/"2026-11-12T00:00:00[+-]\d{4}"/)
  })

  it('loses the very state that the question names, when several are open', async () => {
    answerWith(enrolment => [{ ...enrolment, states: enrolment.states.map(state => ({ ...state, endDate: null })) }])
    const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true)
    await open()
    await press('Remove Awaiting Sputum Result')
    await press('Remove Intensive Phase')
    await saved()
    expect(confirm).toHaveBeenLastCalledWith("Do you want to remove the state 'Intensive Phase'")
    expect(atServer('Tuberculosis')?.states.map(({ voided }) => voided)).toEqual([false, true, false])
  })

  it('keeps what is being typed when its state is removed, and shows the state before as the present one', async () => {
    vi.spyOn(window, 'confirm').mockReturnValue(true)
    const row = await edit()
    await userEvent.clear(row.getByLabelText('Treatment supporter'))
    await userEvent.click(row.getByRole('button', { name: /^Remove / }))
    await saved()
    const now = form('Tuberculosis')
    expect([
      now.getByLabelText<HTMLInputElement>('Treatment supporter').value,
      now.getByLabelText<HTMLSelectElement>('State:').selectedOptions[0]?.textContent,
    ]).toEqual(['', 'Intensive Phase'])
  })

  it('shows the state and the outcome that it will be saved with, also after a state was removed', async () => {
    vi.spyOn(window, 'confirm').mockReturnValue(true)
    const row = await edit()
    await userEvent.selectOptions(row.getByLabelText('State:'), 'Follow-Up')
    await userEvent.selectOptions(row.getByLabelText('Outcome:'), 'Cured')
    await userEvent.click(row.getByRole('button', { name: /^Remove / }))
    await saved()
    const chosen = form('Tuberculosis')
      .getAllByRole('option', { selected: true })
      .map(option => option.textContent)
    expect(chosen.slice(-2)).toEqual(['Follow-Up', 'Cured'])
  })

  it('is deleted only with a reason and a confirmation, without what its editor holds', async () => {
    const row = await edit()
    await userEvent.selectOptions(row.getByLabelText('Outcome:'), 'Died')
    const ask = async (reason: string) => {
      await press('Delete', form('Tuberculosis'))
      await userEvent.type(screen.getByLabelText('Reason to delete the program'), reason)
      await press('Delete', form('Tuberculosis'))
    }
    await ask('  ')
    expect(screen.queryByRole('dialog')).toBeNull()
    await press('Cancel')
    await ask('Not sure')
    await press('cancel')
    expect(form('Tuberculosis').getByRole('option', { name: 'Died', selected: true })).toBeTruthy()
    await ask('Wrong patient')
    expect(screen.getByRole('dialog').textContent).toContain('Are you sure, you want to delete Tuberculosis?')
    await press('delete')
    await saved()
    expect(posts().map(({ body }) => body)).toMatchObject([
      { voided: true, voidReason: 'Wrong patient', outcome: null },
    ])
    expect(screen.queryByRole('form', { name: 'Tuberculosis' })).toBeNull()
  })
})

describe('while a colleague works on the same programs', () => {
  const CHANGED = 'The programs have changed on the server, perhaps by your last try. Check them before you go on.'
  const byColleague = () => {
    const { accounts, enrolments } = device.server.hospital
    return [enrolments, accounts.find(({ username }) => username === 'nurse') as Account] as const
  }

  it('a save leaves what she has ended as it is, and shows it', async () => {
    const row = await edit()
    await userEvent.clear(row.getByLabelText('Treatment supporter'))
    const [enrolments, nurse] = byColleague()
    const { uuid = '', program } = atServer('Tuberculosis') ?? {}
    const died = program?.outcomesConcept.setMembers.find(({ display }) => display === 'Died')
    enrolments.update(uuid, { outcome: died?.uuid }, nurse)
    await press('Save')
    await waitFor(() => expect(screen.getByRole('region', { name: 'Past programs' }).textContent).toContain('Died'))
    expect([atServer('Tuberculosis')?.outcome, errors()]).toMatchObject([{ display: 'Died' }, [CHANGED]])
  })

  it('nobody is enrolled twice', async () => {
    await fillIn('Nutrition Support')
    const [enrolments, nurse] = byColleague()
    const program = programs.find(({ name }) => name === 'Nutrition Support')?.uuid ?? ''
    enrolments.enrol({ patient: patient.uuid, program, dateEnrolled: '2026-11-01T00:00:00.000+0000' }, nurse)
    for (const said of [CHANGED, 'The patient is already enrolled in this program.']) {
      await press('Enrol')
      await waitFor(() => expect(errors()).toContain(said))
      await screen.findByRole('form', { name: 'Nutrition Support' })
    }
    expect(posts()).toEqual([])
  })
})

describe('without an answer', () => {
  /** To the question that follows a save; the one before it is answered. */
  const failAfterSave = (fault: { status: number; body: string } | { cut: true; times: number }) => {
    device.server.faults.add({ request: `GET ${ENROLMENTS}`, times: 1 })
    device.server.faults.add({ request: `GET ${ENROLMENTS}`, ...fault })
  }

  it.each(['*/program', '*/programattributetype', ENROLMENTS])(
    'to %s enrolling is not offered until it has come',
    async request => {
      device.server.faults.add({ request, cut: true, times: 1 })
      show(ManagePrograms)
      await screen.findByText('Programs need the server, which does not answer.')
      expect(screen.queryByText('Enrol in a program')).toBeNull()
      await press('Try again')
      await screen.findByText('Enrol in a program')
    },
  )

  it.each([
    [true, 1, ['The programs have changed on the server, perhaps by your last try. Check them before you go on.']],
    [false, 2, []],
  ])(
    'to an enrolment (stored: %s) the second try leaves the patient enrolled once',
    async (afterStoring, sent, said) => {
      device.server.faults.add({ request: `POST ${ENROLMENTS}`, cut: true, afterStoring, times: 1 })
      await fillIn('Nutrition Support')
      await press('Enrol')
      await waitFor(() => expect(errors()).toEqual(['Failed to Save']))
      await press('Enrol')
      await screen.findByRole('form', { name: 'Nutrition Support' })
      expect([posts().length, errors()]).toEqual([sent, said])
    },
  )

  it('to an enrolment whose repetition by the browser was refused, the second try shows what the server has', async () => {
    const body = { error: { message: 'Invalid Submission' } }
    device.server.faults.add({ request: `POST ${ENROLMENTS}`, status: 400, body, afterStoring: true, times: 1 })
    await fillIn('Nutrition Support')
    await press('Enrol')
    await waitFor(() => expect(errors()).toContain('Failed to Save'))
    await press('Enrol')
    await screen.findByRole('form', { name: 'Nutrition Support' })
    expect(posts()).toHaveLength(1)
  })

  it('after a save that succeeded, the outdated rows go and the widget says why', async () => {
    await edit()
    failAfterSave({ status: 200, body: '<html>Maintenance</html>' })
    await press('Save')
    await screen.findByText('The programs could not be loaded.')
    expect([screen.queryAllByRole('form'), screen.queryByText('Enrol in a program')]).toEqual([[], null])
  })

  it('to the question for the rows after a save, what is typed in another row is there again with them', async () => {
    const entry = await fillIn('Nutrition Support')
    await press('Edit', form('Tuberculosis'))
    await userEvent.type(form('Tuberculosis').getByLabelText('Treatment supporter'), ' and Mina')
    const typed = form('Tuberculosis').getByLabelText<HTMLInputElement>('Treatment supporter').value
    failAfterSave({ cut: true, times: 1 })
    await userEvent.click(entry.getByRole('button', { name: 'Enrol' }))
    await userEvent.click(await screen.findByRole('button', { name: 'Try again' }))
    await screen.findByRole('form', { name: 'Nutrition Support' })
    expect(form('Tuberculosis').getByLabelText('Treatment supporter')).toHaveProperty('value', typed)
    expect(page.session.unsaved).toBe(true)
  })

  it.each([
    ['dashboard', Programs],
    ['page of programs', ManagePrograms],
  ])('the %s says only afterwards that the patient is in no program', async (_, Widget) => {
    const none = 'This patient has never been enrolled in a program.'
    patient = { uuid: device.server.hospital.population.uuidAt(1) }
    const back = device.loseServer()
    show(Widget)
    await screen.findByText('Programs need the server, which does not answer.')
    expect(screen.queryByText(none)).toBeNull()
    back()
    await press('Try again')
    await screen.findByText(none)
  })
})

describe('the dashboard', () => {
  const configure = (programDisplayControl: object | undefined) => {
    const body = { config: { programDisplayControl } }
    device.server.faults.add({ request: '/zanvik_config/*/clinical/app.json', status: 200, body })
    return page.appService.initApp('clinical')
  }
  const shown = async () => (await screen.findByText('Active')).closest('.control')?.textContent

  it('lists states in a table, oldest first, and the configured attributes in the server’s order', async () => {
    await configure({ programAttributes: ['referredBy', 'unknown', 'firstSeen'] })
    show(Programs)
    expect(await shown()).toMatch(
      /^ActiveTuberculosisStart date : 12 Aug 26First seen : 06 Aug 26Referred by : Health VolunteerStateStart dateStop dateAwaiting Sputum Result12 Aug 2611 Sep 26Intensive Phase.*Continuation Phase10 Nov 26EndedSafe Motherhood Treatment.*Outcome : Mother and Child Well/,
    )
  })

  it('opened for one enrolment shows that one alone', async () => {
    page.navigation.parameters = { enrollment: atServer('Tuberculosis')?.uuid }
    show(Programs)
    expect(await shown()).not.toContain('Safe Motherhood')
  })

  it('opened for one that has been deleted does not say that the patient is in no program', async () => {
    page.navigation.parameters = { enrollment: 'deleted' }
    show(Programs)
    await screen.findByText('This enrolment no longer exists.')
  })

  it('puts the later of two enrolments of one day first, and shows no voided attribute', async () => {
    await configure(undefined)
    answerWith(one => [
      one,
      {
        ...one,
        uuid: 'later',
        display: 'Leprosy',
        attributes: one.attributes.map(attribute => ({ ...attribute, voided: true })),
      },
      { ...one, uuid: 'gone', display: 'Retired', retired: true },
    ])
    show(Programs)
    expect(await shown()).toMatch(
      /^ActiveLeprosyStart date : 12 Aug 26Register number : Case worker : First seen : Referred by : Treatment supporter : State.*Tuberculosis(?!.*Retired)/,
    )
  })

  it.each([
    ['an ended enrolment up to its end', [5, 10], 15, [0, 312.5], 0],
    ['an open one up to now, with an arrow', [5, 10], undefined, [0, 156.25], 1],
    ['one that ends as it begins', [5], 5, [0], 0],
  ])('draws %s, without removed states', async (_, days, end, places, arrows) => {
    const march = (day: number) => new Date(2017, 2, day).toISOString()
    device.time = new Date(march(25))
    answerWith(({ states: [state], ...enrolment }) => {
      const states = [
        ...days.map(day => ({ ...state, uuid: `${day}`, startDate: march(day) })).reverse(),
        { ...state, startDate: march(1), voided: true },
      ]
      return [{ ...enrolment, dateCompleted: end ? march(end) : null, states }]
    })
    show(Programs)
    const drawing = await screen.findByRole('img')
    expect([...drawing.querySelectorAll('[transform]')].map(bar => bar.getAttribute('transform'))).toEqual(
      places.map(x => `translate(${x})`),
    )
    expect(drawing.querySelectorAll('polygon')).toHaveLength(arrows)
    await act(() => userEvent.hover(drawing.querySelector('rect') as Element))
    expect(screen.getByRole('tooltip').textContent).toBe(' 5 Mar17 | Awaiting Sputum Result')
  })
})

it("keeps the person on the patient's page until an enrolment is saved or refused", { timeout: 30_000 }, async () => {
  const { device, draw, errors, open, page } = await aClinicalPage()
  const question = vi.spyOn(window, 'confirm').mockReturnValue(true)
  await open(`/default/patient/${cases.child.uuid}/consultationContext`)
  draw()
  await screen.findByRole('button', { name: 'Enrol in a program' })
  const entry = await enterEnrolment('Safe Motherhood')
  let answer = () => {}
  const until = new Promise<void>(done => {
    answer = done
  })
  device.server.faults.add({ request: `POST ${ENROLMENTS}`, status: 500, until })
  await press('Enrol', entry)
  const goToNext = () =>
    open(dashboardOf(cases.treated)).then(
      () => 'gone',
      () => 'kept here',
    )
  expect(await goToNext()).toBe('kept here')
  answer()
  await waitFor(() => expect(errors()).toContain(texts.PROGRAM_SAVE_FAILED_KEY))
  expect([page.navigation.parameters.patientUuid, question.mock.calls]).toEqual([cases.child.uuid, []])
  expect([await goToNext(), errors(), question.mock.calls.length]).toEqual(['gone', [], 1])
})
