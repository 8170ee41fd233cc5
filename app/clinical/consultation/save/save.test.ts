import { describe, expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { locationNamed } from '../../../../sandbox/server/hospital/locations'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { aSavedLine } from '../../../common/domain/orders/drugs/testLines'
import { storeOf } from '../../../common/offline/store/storeOf'
import type { EncounterTransaction } from '../../../common/records/encounter'
import type { LoginLocation } from '../../../common/records/metadata'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { generateUuid } from '../../../common/util/uuid'
import { PatientListHeaderController } from '../../header/patientListHeaderController'
import { DiagnosisController } from '../diagnosis/diagnosisController'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation } from '../testConsultation'

const POST = 'POST *zanvikencounter'
const NOT_SAVED = 'This could not be saved. Your entries are still here: please try again.'
const noted = (text: string) => ({ values: [`Consultation Note: ${text}`] })

async function withNote(options?: Parameters<typeof aConsultation>[0], route = '/consultation') {
  const work = await aConsultation(options)
  const write = async (text: string) => (await work.board(route, ConsultationSummaryController)).onNoteChanged(text)
  await write('Rest')
  return { ...work, write }
}

describe.each(['online', 'chrome-app'] as const)('a save, %s', platform => {
  it('happens once for a double press, and later ones correct and empty the note of the same encounter', async () => {
    const { atServer, current, page, save, write } = await withNote({ platform })
    const before = current()
    await Promise.all([save(), save()])
    expect(await atServer()).toMatchObject([noted('Rest')])
    expect(current()).toMatchObject({ isEdited: false, preSaveHandler: before.preSaveHandler })
    expect(page.messagingService.messages.info).toHaveLength(1)
    await write('Walk')
    await save()
    expect(await atServer()).toMatchObject([noted('Walk')])
    await write(' \n')
    await save()
    expect(await atServer()).toMatchObject([{ values: [] }])
  })

  it('is recorded at the place and for the clinician that its page shows, whatever another window chooses', async () => {
    const { atServer, current, device, page, save } = await withNote({ platform })
    const { $zanvikCookieStore, constants, sessionService } = device.openPage()
    const [nurse] = (await page.providerService.search('nurse')).data.results
    $zanvikCookieStore.put(constants.grantProviderAccessDataCookieName, nurse, { path: '/' })
    sessionService.setLoginLocation(locationNamed('Ward 7') as LoginLocation)
    await save()
    await atServer()
    expect(new PatientListHeaderController(page).getTitle()).toBe('OPD')
    expect(device.server.hospital.encounters.find(current().encounterUuid ?? '')).toMatchObject({
      locationUuid: locationNamed('OPD')?.uuid,
      providers: [{ uuid: page.session.currentProvider?.uuid }],
    })
  })

  it('takes back a note and a mark that were cleared beside a value', async () => {
    const { atServer, current, device, page, save } = await withNote({ platform })
    await save()
    const { encounterUuid, patientUuid } = current()
    const skin = { uuid: generateUuid(), concept: { uuid: conceptUuid('Examination Notes') }, value: 'Pale' }
    const marksAfter = async (marks: object) => {
      await page.encounterService.create({
        encounterUuid,
        patientUuid: patientUuid ?? '',
        observations: [{ ...skin, ...marks }],
      })
      await atServer()
      const stored = device.server.hospital.encounters.find(encounterUuid ?? '')?.observations
      return stored
        ?.filter(({ concept, voided }) => concept.uuid === skin.concept.uuid && !voided)
        .map(({ comment, interpretation }) => [comment, interpretation])
    }
    expect(await marksAfter({ comment: 'Dressed', interpretation: 'ABNORMAL' })).toEqual([['Dressed', 'ABNORMAL']])
    expect(await marksAfter({ comment: undefined, interpretation: undefined })).toEqual([[null, null]])
  })

  it('leaves alone what was corrected on the dashboard while it was being written', async () => {
    const { atServer, current, page, save, write } = await withNote({ platform })
    await save()
    const { encounterUuid } = current()
    const patientUuid = cases.longTerm.uuid
    const weight = { uuid: generateUuid(), concept: { uuid: conceptUuid('Weight'), name: 'Weight' } }
    const weigh = (value: number) =>
      page.encounterService.create({ encounterUuid, patientUuid, observations: [{ ...weight, value }] })
    await weigh(50)
    await page.navigation.go('patient.dashboard.show')
    await write('Walk')
    expect(current().observations).toContainEqual(expect.objectContaining({ value: 50 }))
    await weigh(55)
    await save()
    expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Walk', 'Weight: 55'] }])
  })

  it('goes into a named encounter, at its place and time; one of another patient does not open', async () => {
    const { board, device, errors, exceptions, open, save } = await aConsultation({ platform })
    const { encounters } = device.server.hospital
    const [own, foreign] = [cases.longTerm, cases.child].map(({ uuid }) => encounters.of(uuid).at(-1))
    const route = `/consultation?encounterUuid=${own?.encounterUuid}`
    ;(await board(route, ConsultationSummaryController)).onNoteChanged('Added later')
    await save()
    if (platform !== 'online') await device.synchronise()
    const saved = encounters.find(own?.encounterUuid ?? '')
    // The server keeps whole seconds.
    const encounterDateTime = expect.stringContaining(String(own?.encounterDateTime).slice(0, 19))
    expect(saved).toMatchObject({ encounterDateTime, locationUuid: own?.locationUuid })
    expect(saved?.observations?.map(({ value }) => value)).toContain('Added later')
    for (const uuid of [foreign?.encounterUuid, 'unknown']) {
      await expect(open(dashboardOf(cases.inpatient, `?encounterUuid=${uuid}`))).rejects.toBeDefined()
      expect([errors().length, exceptions]).toEqual([1, []])
    }
  })
})

it.each([
  ['no answer', { request: POST, cut: true }, NOT_SAVED],
  ['no encounter type', { request: '*/entitymapping', cut: true }, NOT_SAVED],
  [
    'a refusal',
    { request: POST, status: 400, body: { error: { message: 'The visit is closed' } } },
    'The visit is closed',
  ],
  [
    'a known refusal',
    { request: POST, status: 400, body: { error: { message: '[Order.cannot.have.more.than.one]' } } },
    expect.stringMatching(/^One or more drugs you are trying to order are already active/),
  ],
  [
    'an exception without words',
    { request: POST, status: 500, body: { error: { message: '[null]' } } },
    ['There was an unexpected issue on the server. Please try again', NOT_SAVED],
  ],
])('says once why it failed for %s, and keeps every edit and a row to type in', async (_, fault, message) => {
  const { atServer, board, current, device, errors, save } = await withNote()
  const diagnoses = await board('/diagnosis', DiagnosisController)
  const edited = current()
  const mend = device.server.faults.add(fault)
  await save()
  expect(errors()).toEqual([message].flat())
  expect([current() === edited, edited.isEdited, diagnoses.rows.length]).toEqual([true, true, 1])
  mend()
  await save()
  expect([errors(), await atServer()]).toMatchObject([[], [noted('Rest')]])
})

it('takes over what was stored although the diagnoses cannot be read, and reads them when asked', async () => {
  const { board, current, device, save } = await withNote()
  device.server.faults.add({ request: '*/diagnosis/search', cut: true, times: 1 })
  await save()
  expect(current()).toMatchObject({ encounterUuid: expect.any(String), lacksSavedDiagnoses: true })
  await (await board('/diagnosis', DiagnosisController)).readAgain()
  expect([current().lacksSavedDiagnoses, current().pastDiagnoses.length]).toEqual([false, 2])
})

it('shows the dashboard when the board cannot be opened for what was saved', async () => {
  const { board, device, page, save } = await aConsultation()
  await board('/orders', class {})
  device.server.faults.add({ request: '*/v1/concept', cut: true })
  await save()
  expect(page.navigation.current).toBe('patient.dashboard.show')
})

it('tries again in the same encounter when a device has failed only after it had written it', async () => {
  const { atServer, errors, page, save } = await withNote({ platform: 'chrome-app' })
  const store = storeOf(page)
  const create = store.createEncounter.bind(store)
  vi.spyOn(store, 'createEncounter').mockImplementationOnce(async encounter => {
    await create(encounter)
    throw new Error('The disk is full')
  })
  await save()
  expect(errors()).toEqual([NOT_SAVED])
  await save()
  expect(await atServer()).toMatchObject([noted('Rest')])
})

it.each([
  [-3, /^Please make sure that Paracetamol has a stop date between \d{4}-\d\d-\d\d and \d{4}-\d\d-\d\d$/],
  [1, /^Paracetamol should have stop date as today's date since it is a future drug order$/],
])('is refused for a stop without a date, of a drug that begins in %d days', async (days, message) => {
  const { atServer, current, errors, page, save } = await withNote()
  page.messagingService.showMessage('info', 'Saved a moment ago')
  const effectiveStartDate = DateUtil.addDays(DateUtil.now(), days)
  current().discontinuedDrugs = ['Paracetamol', 'Iron'].map(name =>
    aSavedLine({ concept: { name }, effectiveStartDate }),
  )
  await save()
  expect([errors(), await atServer()]).toEqual([[expect.stringMatching(message)], []])
  expect(page.messagingService.messages.info).toEqual([])
})

it('says what to do when the encounter has moved to another patient meanwhile, and keeps what was entered', async () => {
  const { current, errors, page, save, write } = await withNote({ platform: 'chrome-app' })
  await save()
  const store = storeOf(page)
  const { encounter } = (await store.getEncounterByEncounterUuid(current().encounterUuid ?? '')) ?? {}
  await write('Walk')
  await store.insertEncounterData({ ...(encounter as EncounterTransaction), patientUuid: cases.child.uuid })
  await save()
  expect(errors()).toEqual([expect.stringMatching(/^This consultation has been moved to another patient's record/)])
  expect(current()).toMatchObject({ isEdited: true, consultationNote: { value: 'Walk' } })
})
