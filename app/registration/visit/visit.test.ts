import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { conceptNamed } from '../../../sandbox/server/hospital/dictionary'
import { locationNamed } from '../../../sandbox/server/hospital/locations'
import { withoutVoided } from '../../../sandbox/server/hospital/records/findings'
import { platforms } from '../../../tests/device/testDevice'
import type { ConceptSetForm } from '../../common/conceptSet/form/conceptSetForm'
import type { SavedNode } from '../../common/conceptSet/tree/treeNode'
import type { NamedRecord } from '../../common/records/common'
import type { EncounterTransaction, ObservationRecord } from '../../common/records/encounter'
import { people } from '../../common/records/testRecords'
import { VisitService } from '../../common/strategies/server/visitService'
import { whileLocked } from '../../common/util/calls/locks'
import { DateUtil } from '../../common/util/dates/dateUtil'
// The page fetches both when they are needed. Reading their code must not take from a test's time.
import '../../components/zanvik-form-controls/src'
import './Visit'
import { Constants } from '../constants'
import { valuesOf } from '../print/printOptionsController'
import { aDesk, type Desk } from '../testDesk'
import { enterInto } from './testVisit'
import { VisitController } from './visitController'

const patientUuid = people.meena.uuid

async function aVisit(desk: Desk) {
  const screen = await desk.open(VisitController, 'patient.visit', { patientUuid })
  await vi.waitUntil(() => screen.patient)
  const enter = (name: string, value: unknown) => enterInto(screen.sheet, name, value)
  const enterPulse = (value: number | string) => enter('Pulse', value)
  return { screen, enter, enterPulse }
}

const leaves = (observations: readonly ObservationRecord[] = []): string[] =>
  observations.flatMap(each =>
    each.groupMembers?.length
      ? leaves(each.groupMembers)
      : typeof each.value === 'boolean'
        ? []
        : `${each.concept.name} ${(each.value as NamedRecord).name ?? each.value}`,
  )

/** What the server holds of the encounters that this device has sent. */
async function onServer({ device, server }: Desk) {
  await device.synchronise()
  const uuids = new Set(
    server.journal.sentTo('zanvikencounter').map(({ body }) => (body as { encounterUuid: string }).encounterUuid),
  )
  return [...uuids]
    .flatMap(uuid => server.hospital.encounters.find(uuid) ?? [])
    .map(each => ({ ...each, values: leaves(withoutVoided(each.observations ?? [])).sort() }))
}

describe.each(platforms)('the visit page on %s', platform => {
  it('saves a concept set and a form once, however often it is saved, corrected and sent', async () => {
    const desk = await aDesk({ platform })
    const { screen, enter, enterPulse } = await aVisit(desk)
    enter('Registration Fee', 10)
    enter('Weight', 51)
    enterPulse(72)
    expect(valuesOf(screen.sheet?.observations ?? [])).toMatchObject({ Weight: [51], Height: [] })
    await Promise.all([screen.submit(), screen.submit()])
    await screen.submit()
    expect(await onServer(desk)).toMatchObject([{ values: ['Pulse 72', 'Registration Fee 10', 'Weight 51'] }])
    enter('Weight', null)
    enterPulse(80)
    await screen.submit()
    expect(await onServer(desk)).toMatchObject([{ values: ['Pulse 80', 'Registration Fee 10'] }])
  })
})

it('keeps a saved height where a rule asks for it by the age, as in consultations', async () => {
  const desk = await aDesk()
  const stored = await desk.device.store.getConfig('clinical')
  const script = `Zanvik.ConceptSet.FormConditions.rules = {
    Height: (_formName, _values, { age }) => (parseInt(age, 10) >= 15 ? {} : { hide: ['Height'] }),
  }`
  await desk.device.store.insertConfig('clinical', { ...stored?.value, 'formConditions.js': script }, null)
  for (const [name, value] of [
    ['Height', 150],
    ['Weight', 51],
  ] as const) {
    const { screen, enter, enterPulse } = await aVisit(desk)
    enter(name, value)
    enter('Registration Fee', 10)
    enterPulse(72)
    await screen.submit()
  }
  const values = ['Height 150', 'Pulse 72', 'Registration Fee 10', 'Weight 51']
  expect(await onServer(desk)).toMatchObject([{ values }])
})

it("leaves a consultation's unsent diagnosis, drug and test in the encounter", async () => {
  const desk = await aDesk()
  const { screen, enter, enterPulse } = await aVisit(desk)
  const { data: consultation } = await desk.page.encounterService.create({
    patientUuid,
    zanvikDiagnoses: [{ freeTextAnswer: 'Sprain', order: 'PRIMARY', certainty: 'PRESUMED' }],
    drugOrders: [{ drugNonCoded: 'Balm', scheduledDate: new Date().toISOString() }],
    orders: [{ concept: { uuid: 'test', name: 'Haemoglobin' } }],
  })
  enter('Registration Fee', 10)
  enterPulse('072')
  await screen.submit()
  const stored = await desk.device.store.getEncounterByEncounterUuid(consultation.encounterUuid)
  expect(leaves(stored?.encounter.observations)).toContain('Pulse 72')
  expect(stored?.encounter).toMatchObject({
    zanvikDiagnoses: [{ freeTextAnswer: 'Sprain' }],
    drugOrders: [{ drugNonCoded: 'Balm' }],
    orders: [{ concept: { uuid: 'test' } }],
  })
})

it('tells who records for a past day in consultations that this page goes on with today', async () => {
  const desk = await aDesk()
  expect((await aVisit(desk)).screen.dayElsewhere).toBeNull()
  // As another page has left it.
  const { $zanvikCookieStore, constants } = desk.page
  $zanvikCookieStore.put(constants.retrospectiveEntryEncounterDateCookieName, '2026-11-10', { path: '/' })
  const { screen, enter, enterPulse } = await aVisit(desk)
  expect(screen.dayElsewhere).toBe('10 Nov 26')
  enter('Registration Fee', 10)
  enterPulse(72)
  await screen.submit()
  const [stored] = await onServer(desk)
  expect(DateUtil.isSameDate(stored?.encounterDateTime, DateUtil.today())).toBe(true)
})

it("makes way for a new day's values on a page that stood open overnight, unless something is not saved", async () => {
  const desk = await aDesk()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { screen, enter, enterPulse } = await aVisit(desk)
  const feeAfterNight = async () => {
    desk.device.time = DateUtil.addDays(desk.device.time, 1)
    vi.advanceTimersByTime(60_000)
    await vi.waitUntil(() => screen.loading.state === 'shown')
    return valuesOf(screen.sheet?.observations ?? [])['Registration Fee']
  }
  enter('Registration Fee', 10)
  enterPulse(72)
  expect(await feeAfterNight()).toEqual([10])
  await screen.submit()
  expect(await feeAfterNight()).toEqual([])
})

/** A visit page that opens on its own saved values and on a temperature from a consultation, which it doesn't show. */
async function afterConsultation(desk: Desk, isSent: boolean) {
  const { encounterService, session } = desk.page
  const first = await aVisit(desk)
  first.enter('Registration Fee', 10)
  first.enterPulse(72)
  await first.screen.submit()
  const { data } = await encounterService.find({ patientUuid, providerUuids: [session.currentProvider?.uuid ?? ''] })
  const consult = async (...observations: ObservationRecord[]) =>
    (await encounterService.create({ patientUuid, encounterUuid: data.encounterUuid, observations })).data
  await consult({ concept: { uuid: conceptNamed('Temperature').uuid, name: 'Temperature' }, value: 37 })
  if (isSent) await desk.device.synchronise()
  return { ...(await aVisit(desk)), consult }
}

it('leaves a group of a form alone that has the concept of its own set', async () => {
  const desk = await aDesk()
  await desk.page.navigation.go('newpatient')
  const { encounterService, sessionService, settings } = desk.page
  const onForm = (name: string, place: string, more: object) => ({
    concept: { uuid: conceptNamed(name).uuid, name },
    ...{ formNamespace: 'Zanvik', formFieldPath: `Arrival.1/${place}`, ...more },
  })
  const groupMembers = [onForm('Weight', '2-0', { value: 60 })]
  await encounterService.create({
    patientUuid,
    encounterTypeUuid: settings.regEncounterConfiguration.encounterTypes?.[Constants.registrationEncounterType],
    locationUuid: sessionService.getLoginLocationUuid(),
    observations: [onForm('Registration Visit', '1-0', { groupMembers })],
  })
  const { screen, enter, enterPulse } = await aVisit(desk)
  expect(valuesOf(screen.sheet?.observations ?? [])).toMatchObject({ Weight: [60] })
  enter('Registration Fee', 10)
  enter('Weight', 51)
  enterPulse(72)
  await screen.submit()
  expect(await onServer(desk)).toMatchObject([
    { values: ['Pulse 72', 'Registration Fee 10', 'Weight 51', 'Weight 60'] },
  ])
})

describe.each([false, true])('the visit page on an encounter that is sent: %s', isSent => {
  it("takes back none of another window's corrections", async () => {
    const desk = await aDesk()
    const { screen, enterPulse, consult } = await afterConsultation(desk, isSent)
    const corrections = new Map<unknown, number>([
      [37, 39],
      [10, 20],
    ])
    const corrected = (each: ObservationRecord): ObservationRecord => ({
      ...each,
      value: corrections.get(each.value) ?? each.value,
      groupMembers: each.groupMembers?.map(corrected),
    })
    await consult(...(screen.sheet?.encounter.observations ?? []).map(corrected))
    enterPulse(80)
    await screen.submit()
    expect(await onServer(desk)).toMatchObject([{ values: ['Pulse 80', 'Registration Fee 20', 'Temperature 39'] }])
  })

  it('corrects what it shows where that was saved, although more than an hour has passed', async () => {
    const desk = await aDesk()
    // No midnight comes between.
    desk.device.time = DateUtil.addSeconds(DateUtil.addDays(DateUtil.today(), 1), 9 * 3600)
    const { screen, enterPulse } = await afterConsultation(desk, isSent)
    for (const pulse of [90, 95]) {
      desk.device.time = DateUtil.addSeconds(desk.device.time, 90 * 60)
      enterPulse(pulse)
      await screen.submit()
    }
    expect(await onServer(desk)).toMatchObject([{ values: ['Pulse 95', 'Registration Fee 10', 'Temperature 37'] }])
  })
})

it.each([true, false])(
  'adds to the set that a colleague has corrected on another device; fetched before the save: %s',
  async isFetched => {
    const desk = await aDesk()
    const { screen, enter } = await afterConsultation(desk, true)
    const { accounts, encounters } = desk.server.hospital
    const stored = encounters.find(String(screen.sheet?.encounter.encounterUuid)) as EncounterTransaction
    // A device gives all that it sends the time of the save.
    const observationDateTime = DateUtil.addSeconds(desk.device.time, 60)
    const corrected = (each: ObservationRecord): ObservationRecord => ({
      ...each,
      observationDateTime,
      value: each.value === 10 ? 15 : each.value,
      groupMembers: each.groupMembers?.map(corrected),
    })
    const observations = withoutVoided(stored.observations ?? []).map(corrected)
    const nurse = accounts.find(({ username }) => username === 'nurse')
    if (nurse) desk.server.hospital.saveEncounter({ ...stored, observations }, nurse)
    if (isFetched) await desk.device.synchronise()
    enter('Weight', 51)
    await screen.submit()
    const values = ['Pulse 72', 'Registration Fee 15', 'Temperature 37', 'Weight 51']
    expect(await onServer(desk)).toMatchObject([{ values }])
    const { screen: next } = await aVisit(desk)
    const [form] = next.sheet?.sections.map(section => section.form) ?? []
    expect(valuesOf([(form as ConceptSetForm).rootObservation as SavedNode])).toMatchObject({
      'Registration Fee': [15],
      Weight: [51],
    })
  },
)

it.each(platforms)(
  'shows and corrects what one account has recorded on two devices before either had sent, each where it was saved: %s',
  async platform => {
    const desk = await aDesk({ platform })
    const { screen, enter, enterPulse } = await aVisit(desk)
    enter('Registration Fee', 10)
    enterPulse(72)
    await screen.submit()
    const { hospital } = desk.server
    const nurse = hospital.accounts.find(({ username }) => username === 'nurse')
    const entered = (name: string, more: object) => ({ concept: { uuid: conceptNamed(name).uuid, name }, ...more })
    const weighed = entered('Registration Visit', { groupMembers: [entered('Weight', { value: 50 })] })
    const observations = [entered('Temperature', { value: 37 }), weighed]
    desk.device.time = DateUtil.addSeconds(desk.device.time, 600)
    const encounterDateTime = desk.device.time.toISOString()
    const consultation = { encounterUuid: 'elsewhere', patientUuid, encounterDateTime, observations }
    if (nurse) hospital.saveEncounter(consultation, nurse)
    await desk.device.synchronise()

    const next = await aVisit(desk)
    const shown = () => valuesOf(next.screen.sheet?.observations ?? [])
    expect(shown()).toMatchObject({ 'Registration Fee': [10], Pulse: [72], Temperature: [37], Weight: [50] })
    next.enter('Registration Fee', 15)
    next.enter('Weight', 51)
    next.enter('Height', 160)
    next.enterPulse(80)
    for (const _ of ['corrected', 'saved again']) await next.screen.submit()
    expect(shown()).toMatchObject({ 'Registration Fee': [15], Pulse: [80], Weight: [51], Height: [160] })
    next.enter('Height', null)
    await next.screen.submit()
    const atServer = await onServer(desk)
    expect(atServer.map(({ values }) => values).sort()).toEqual([
      ['Pulse 80', 'Registration Fee 15'],
      ['Temperature 37', 'Weight 51'],
    ])
  },
)

it('takes back all that it has saved of the wrong patient, required values too, and leaves what others have recorded', async () => {
  const desk = await aDesk()
  const { screen, enter, enterPulse } = await afterConsultation(desk, true)
  enter('Registration Fee', null)
  await screen.submit()
  expect(desk.errors()).toEqual(['REGISTRATION_LABEL_ENTER_MANDATORY_FIELDS'])
  enterPulse('')
  await screen.submit()
  expect(desk.errors()).toEqual([])
  expect(await onServer(desk)).toMatchObject([{ values: ['Temperature 37'] }])
  await screen.submit()
  expect(desk.errors()).not.toEqual([])
})

const cameWith = conceptNamed('Came With').answers as readonly NamedRecord[]

it.each([
  { isSent: false, after: 'nothing' },
  { isSent: true, after: 'nothing' },
  { isSent: false, after: 'a consultation' },
])(
  'a page that was opened empty after $after corrects what another window has recorded since; sent: $isSent',
  async ({ isSent, after }) => {
    const desk = await aDesk()
    const other = await aVisit(desk)
    const drugOrders = [{ drugNonCoded: 'Balm' }]
    const consultation =
      after === 'a consultation' && (await desk.page.encounterService.create({ patientUuid, drugOrders }))
    other.enter('Registration Fee', 10)
    other.enter('Weight', 50)
    other.enter('Came With', cameWith[1])
    other.enterPulse(70)
    const observations = structuredClone(other.screen.sheet?.toRecords())
    const { screen, enter, enterPulse } = await aVisit(desk)
    const encounterUuid = consultation ? consultation.data.encounterUuid : undefined
    await desk.page.encounterService.create({ patientUuid, encounterUuid, observations })
    if (isSent) await desk.device.synchronise()
    enter('Registration Fee', 20)
    enter('Came With', cameWith[2])
    enterPulse(80)
    await screen.submit()
    expect(valuesOf(screen.sheet?.observations ?? [])).toMatchObject({ 'Registration Fee': [20], Weight: [50] })
    // Of answers there may be several.
    const answers = ['Came With Family', 'Came With Neighbour']
    expect(await onServer(desk)).toMatchObject([
      { values: [...answers, 'Pulse 80', 'Registration Fee 20', 'Weight 50'] },
    ])
  },
)

it('says one thing at each refused press, stores nothing, and keeps the entries when the store fails', async () => {
  vi.stubGlobal('reportError', vi.fn())
  const desk = await aDesk({ platform: 'android', config: { afterVisitSaveForwardUrl: '#/patient/{{patientUuid}}' } })
  const { screen, enter, enterPulse } = await aVisit(desk)
  const refusal = () => screen.submit().then(desk.errors)
  expect([await refusal(), desk.page.session.unsaved]).toEqual([['REGISTRATION_FORM_ERRORS_MESSAGE_KEY'], false])
  enterPulse(72)
  expect(desk.page.session.unsaved).toBe(true)
  expect(await refusal()).toEqual(['REGISTRATION_LABEL_ENTER_MANDATORY_FIELDS'])
  enter('Registration Fee', 9000)
  expect(await refusal()).toEqual(['OBS_REFUSED_OUT_OF_RANGE_KEY'])
  enter('Registration Fee', 0)
  vi.spyOn(desk.page.AndroidOfflineService, 'insertEncounterData').mockImplementationOnce(() => {
    throw new Error('The disk is full')
  })
  expect([await refusal(), await desk.page.eventQueue.getCount()]).toEqual([['REGISTRATION_NOT_SAVED_KEY'], 0])
  expect([await refusal(), desk.page.session.unsaved]).toEqual([[], false])
  await vi.waitFor(() => expect(desk.page.navigation.current).toBe('patient.edit'))
  expect(await onServer(desk)).toMatchObject([{ values: ['Pulse 72', 'Registration Fee 0'] }])
})

it('shows no section for a form that is not stored or a set that is not for this patient, and needs no clinical rules', async () => {
  const section = (type: string, extensionParams: object) => ({
    extensionPointId: Constants.observationsConfigId,
    type,
    order: 0,
    extensionParams,
  })
  const extensions = {
    unknown: section('forms', { formName: 'Unheard of' }),
    forMen: section('config', { conceptName: 'Vitals', showIf: ["return context.patient.gender === 'M'"] }),
  }
  const desk = await aDesk({ extensions })
  await desk.device.store.insertConfig('clinical', {}, null)
  const { screen } = await aVisit(desk)
  expect([screen.sheet?.sections.map(({ label }) => label), screen.canCloseVisit, desk.errors()]).toEqual([
    ['Registration Visit', 'Triage'],
    false,
    [expect.stringContaining('No form is called "Unheard of"')],
  ])
})

it('closes a visit at the visit location after a question, unless the patient is admitted', async () => {
  const desk = await aDesk({ services: { visitService: VisitService } })
  const { page, server } = desk
  const location = locationNamed('OPD')?.visitLocation
  page.initialization.visitLocation = location
  await page.navigation.go('newpatient')
  const visitType = page.settings.regEncounterConfiguration.visitTypes?.OPD
  const isOpen = () => server.hospital.visits.current().some(({ patient }) => patient?.uuid === patientUuid)
  if (!isOpen()) await page.visitService.createVisit({ patient: patientUuid, visitType, location })
  const { screen } = await aVisit(desk)
  vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValue(true)
  server.faults.add({ request: '*/visit/summary', times: 1, status: 200, body: { admissionDetails: {} } })
  await screen.closeVisitIfDischarged()
  await screen.closeVisitIfDischarged()
  expect([desk.errors(), isOpen()]).toEqual([['REGISTRATION_VISIT_CANNOT_BE_CLOSED'], true])
  await screen.closeVisitIfDischarged()
  expect(isOpen()).toBe(false)
  await vi.waitFor(() => expect(page.navigation.current).toBe('search'))
})

it("keeps the clerk on the patient's page until the save is over, which else would lead back there from the next one's", async () => {
  const config = { afterVisitSaveForwardUrl: '#/patient/{{patientUuid}}', showSaveConfirmDialog: false }
  const desk = await aDesk({ config })
  const { screen, enter, enterPulse } = await aVisit(desk)
  enter('Registration Fee', 10)
  enterPulse(72)
  let end = () => {}
  const otherWindow = whileLocked(
    `Zanvik first save ${patientUuid}`,
    'exclusive',
    () => new Promise<void>(done => (end = done)),
  )
  const saving = screen.submit()
  const { navigation } = desk.page
  await expect(navigation.go('patient.edit', { patientUuid: people.samir.uuid })).rejects.toBeDefined()
  end()
  await Promise.all([otherWindow, saving])
  await vi.waitFor(() =>
    expect([navigation.current, navigation.parameters.patientUuid]).toEqual(['patient.edit', patientUuid]),
  )
})

it('leads on where the key of a link has asked during the load or the save, and hears no other keys until then', async () => {
  const desk = await aDesk()
  const link = Object.assign(document.createElement('a'), { href: '#/patient/new' })
  document.body.append(link)
  onTestFinished(() => link.remove())
  await desk.open(VisitController, 'patient.visit', { patientUuid })
  link.click()
  await vi.waitFor(() => expect(desk.page.navigation.current).toBe('newpatient'))
  const { screen, enter, enterPulse } = await aVisit(desk)
  enter('Registration Fee', 10)
  enterPulse(72)
  const saving = screen.submit()
  link.click()
  const type = () => {
    const key = new KeyboardEvent('keydown', { key: 's', bubbles: true, cancelable: true })
    return !document.body.dispatchEvent(key)
  }
  const isHeld: boolean[] = []
  await vi.waitFor(
    () => {
      if (desk.page.navigation.current !== 'newpatient') isHeld.push(type())
      expect(desk.page.navigation.current).toBe('newpatient')
    },
    { interval: 0 },
  )
  await saving
  expect([new Set(isHeld), type()]).toEqual([new Set([true]), false])
})
