import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { answerLoginRequests } from '../../../common/auth/leaving/loginRequests'
import type { ConceptSetSection } from '../../../common/conceptSet/sections/conceptSetSection'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import type { EncounterTransaction } from '../../../common/records/encounter'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { aPrescriber, type Prescriber } from '../../treatment/testTreatment'
import { DiagnosisController, nameIn } from '../diagnosis/diagnosisController'
import { DispositionController } from '../disposition/dispositionController'
import { ConceptSetPageController } from '../observations/conceptSetPageController'
import { OrderController } from '../orders/orderController'
import { nameOf } from '../orders/ordersTabInitialization'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation, settled } from '../testConsultation'

const POST = 'POST *zanvikencounter'
const LOST = { request: POST, cut: true, afterStoring: true, times: 1 }
const NOT_ARRIVED = { request: POST, cut: true, times: 1 }

interface Entries {
  readonly values?: Readonly<Record<string, number | undefined>>
  readonly note?: string
  /** With its certainty; without one the row is removed. */
  readonly diagnoses?: Readonly<Record<string, string | undefined>>
  /** Each is pressed once. */
  readonly tests?: readonly string[]
  readonly disposition?: readonly [code: string, note: string]
}

async function aClinician(options?: Parameters<typeof aConsultation>[0]) {
  const work = await aConsultation(options)
  const { board } = work
  async function enter({ diagnoses = {}, disposition, note, tests = [], values = {} }: Entries) {
    const templates = await board('/concept-set-group/observations', ConceptSetPageController)
    const section = templates.filterTemplates().find(({ label }) => label === 'Nutrition') as ConceptSetSection
    templates.addTemplate(section)
    await section.open({ patient: templates.patient })
    for (const node of section.form?.rootObservation?.groupMembers ?? [])
      if (node.concept.name in values) Object.assign(node, { value: values[node.concept.name] })
    const rows = await board('/diagnosis', DiagnosisController)
    for (const [name, certainty] of Object.entries(diagnoses)) {
      const row = (rows.rows.find(each => nameIn(each) === name) ?? rows.rows.at(-1)) as Diagnosis
      rows.type(row, name)
      Object.assign(row, { isNonCodedAnswer: true, order: 'PRIMARY', certainty })
      if (!certainty) rows.remove(row)
    }
    const orders = await board('/orders', OrderController)
    for (const test of orders.activeTab?.tests.values() ?? [])
      if (tests.includes(nameOf(test))) orders.toggleOrderSelection(test)
    if (disposition) {
      const next = await board('/disposition', DispositionController)
      await settled(next.choices)
      next.choose(disposition[0])
      next.writeNote(disposition[1])
    }
    const summary = await board('/consultation', ConsultationSummaryController)
    if (note !== undefined) summary.onNoteChanged(note)
  }
  return { ...work, enter }
}

const FIRST: Entries = {
  values: { Height: 160, Weight: 50 },
  note: 'Rest',
  diagnoses: { Sprain: 'PRESUMED', Cough: 'PRESUMED' },
  tests: ['Widal Test', 'Bilirubin'],
  disposition: ['ADMIT', 'Ward 7'],
}
const CHANGES = [
  { certainty: 'CONFIRMED' },
  { diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' } },
  { voided: true },
]
const measured = (values: string[]) => values.filter(value => !value.startsWith('BMI'))

it("in the online client, a window saves nothing under the next person's login, and all under its own user's next one", async () => {
  const { atServer, current, device, enter, errors, header, page, save } = await aClinician()
  onTestFinished(answerLoginRequests(page))
  const leave = vi.spyOn(page.navigation, 'openPage').mockReturnValue()
  await enter({ note: 'Rest' })
  onTestFinished(header().inputs.consultationContext.reportTo(page.session))
  current().markEdited()
  await device.logIn('nurse')
  for (const _ of ['first try', 'second try']) {
    await save()
    expect(errors()).toContainEqual(expect.stringContaining('log in as yourself in another window'))
    await new Promise(nextTurn => setTimeout(nextTurn))
  }
  expect([await atServer(), leave.mock.calls]).toEqual([[], []])

  await device.logIn('doctor')
  await save()
  await new Promise(nextTurn => setTimeout(nextTurn))
  expect([JSON.stringify(await atServer()), errors(), leave.mock.calls]).toEqual([
    expect.stringContaining('Rest'),
    [],
    [],
  ])
})

describe('in the online client, a save whose answer was lost', () => {
  it('is not repeated while the server cannot be read, and then records everything once', async () => {
    const { atServer, current, device, enter, errors, save } = await aClinician()
    await enter(FIRST)
    device.server.faults.add(LOST)
    await save()
    const stored = await atServer()
    device.server.faults.add({ request: 'GET *zanvikencounter/*', cut: true, times: 1 })
    await save()
    expect([errors().length, current().isEdited]).toEqual([1, true])
    await save()
    expect([errors(), stored.length, await atServer()]).toEqual([[], 1, stored])
    expect(current().savedDiagnosesFromCurrentEncounter).toHaveLength(2)
  })

  it.each([
    ['both stored', LOST, LOST],
    ['the first stored', LOST, NOT_ARRIVED],
    ['the second stored', NOT_ARRIVED, LOST],
  ])('ends as the screen shows it after corrections between the tries: %s', async (_, first, second) => {
    const { atServer, device, enter, errors, save } = await aClinician()
    await enter(FIRST)
    device.server.faults.add(first)
    await save()
    await enter({
      values: { Height: 165, Weight: undefined },
      note: '',
      diagnoses: { Sprain: 'CONFIRMED', Cough: undefined },
      tests: ['Widal Test'],
      disposition: ['ADMIT', ''],
    })
    device.server.faults.add(second)
    await save()
    await enter({ values: { Height: 170 }, note: 'Walk', tests: ['Haemoglobin'] })
    await save()
    expect([errors(), await atServer()]).toMatchObject([
      [],
      [
        {
          diagnoses: ['Sprain, CONFIRMED'],
          orders: ['Bilirubin', 'Haemoglobin'],
          disposition: ['ADMIT'],
        },
      ],
    ])
    expect(measured((await atServer())[0]?.values ?? [])).toEqual(['Consultation Note: Walk', 'Height: 170'])
  })

  it('brings back what the lost try took from a saved encounter, and takes back what it added', async () => {
    const { atServer, device, enter, errors, save } = await aClinician()
    await enter({ ...FIRST, disposition: undefined })
    await save()
    const saved = await atServer()
    await enter({
      values: { Height: 170, Weight: undefined },
      note: '',
      tests: ['Widal Test'],
      disposition: ['ADMIT', 'Now'],
    })
    device.server.faults.add(LOST)
    await save()
    await enter({ values: FIRST.values, note: 'Rest', tests: ['Widal Test'], disposition: ['', ''] })
    await save()
    const sorted = (all: typeof saved) => all.map(each => ({ ...each, orders: each.orders.toSorted() }))
    expect([errors(), sorted(await atServer())]).toEqual([[], sorted(saved)])
  })

  it('leaves alone where the patient was sent before', async () => {
    const { atServer, device, enter, errors, save } = await aClinician()
    await enter({ disposition: ['ADMIT', 'Ward 7'] })
    await save()
    const [{ disposition } = {}] = await atServer()
    await enter({ note: 'Rest' })
    device.server.faults.add(LOST)
    for (const _ of ['first try', 'second try']) await save()
    expect([disposition?.length, errors(), await atServer()]).toMatchObject([2, [], [{ disposition }]])
  })

  it.each([1, 2])('and that the browser has repeated by itself stands once; answers lost: %s', async lost => {
    const { atServer, device, enter, page, save } = await aClinician()
    await enter({ ...FIRST, tests: [] })
    const post = page.http.post
    vi.spyOn(page.http, 'post').mockImplementationOnce(async (...request) => {
      await post(...request)
      if (lost === 2) device.server.faults.add(LOST)
      return post(...request)
    })
    await save()
    if (lost === 2) await save()
    const [encounter, ...others] = await atServer()
    expect([others, encounter?.diagnoses.length, measured(encounter?.values ?? []).length]).toEqual([[], 2, 3])
    expect(encounter?.disposition).toHaveLength(2)
  })

  it('is sent whole when no try has arrived, also where a colleague has corrected the values on the screen', async () => {
    const { atServer, current, device, enter, errors, save } = await aClinician()
    await enter({ values: { Height: 160, Weight: 50 } })
    await save()
    await enter({ diagnoses: { Sprain: 'PRESUMED' }, tests: ['Bilirubin'], disposition: ['ADMIT', ''] })
    const { accounts, encounters } = device.server.hospital
    const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
    const nurse = accounts.find(({ username }) => username === 'nurse')
    const observations = stored.observations?.map(form => ({ ...form, observationDateTime: new Date() }))
    if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
    for (const _ of ['first try', 'second try']) {
      device.server.faults.add(NOT_ARRIVED)
      await save()
    }
    await save()
    expect([errors(), await atServer()]).toMatchObject([
      [],
      [{ diagnoses: ['Sprain, PRESUMED'], orders: ['Bilirubin'], disposition: ['ADMIT'] }],
    ])
  })

  it.each(['new', 'saved'])('leaves what a colleague has changed since in a %s encounter', async encounter => {
    const work = await aClinician()
    const { atServer, device, enter, errors, save } = work
    if (encounter === 'saved') {
      await enter({ values: { Height: 150 } })
      await save()
    }
    await enter({ ...FIRST, disposition: ['ADMIT', ''], diagnoses: { ...FIRST.diagnoses, Tired: 'PRESUMED' } })
    device.server.faults.add(LOST)
    await save()
    const { accounts, encounters } = device.server.hospital
    const nurse = accounts.find(({ username }) => username === 'nurse')
    const stored = encounters.holding(({ zanvikDiagnoses }) =>
      Boolean(zanvikDiagnoses?.some(({ freeTextAnswer }) => freeTextAnswer === 'Sprain')),
    ) as EncounterTransaction
    const [bilirubin, widal] = stored.orders ?? []
    const hers = {
      ...stored,
      disposition: { code: 'HOME' },
      orders: [
        { concept: widal?.concept, action: 'DISCONTINUE', previousOrderUuid: widal?.uuid },
        { concept: bilirubin?.concept, action: 'REVISE', previousOrderUuid: bilirubin?.uuid, urgency: 'STAT' },
      ],
      zanvikDiagnoses: stored.zanvikDiagnoses?.map((each, at) => ({ ...each, ...CHANGES[at] })),
    } as EncounterTransaction
    if (nurse) device.server.hospital.saveEncounter(hers, nurse)
    await enter({ values: { Height: 165 }, tests: ['Haemoglobin'] })
    await save()
    expect([errors(), await atServer()]).toMatchObject([
      [],
      [
        {
          diagnoses: ['Sprain, CONFIRMED', 'Cough, PRESUMED, Ruled Out Diagnosis'],
          orders: ['Bilirubin, urgent', 'Haemoglobin'],
          disposition: ['HOME'],
          values: expect.arrayContaining(['Height: 165', 'Weight: 50']),
        },
      ],
    ])
  })

  it.each<[string, (doctor: Prescriber) => unknown, string[], number]>([
    ['nothing changed', () => {}, [], 0],
    ['a line removed', doctor => doctor.lines.shift(), ['DISCONTINUE Eye drops'], 0],
    [
      'a line removed after a second lost answer',
      async doctor => {
        doctor.device.server.faults.add(LOST)
        await doctor.save()
        doctor.lines.shift()
      },
      ['DISCONTINUE Eye drops'],
      0,
    ],
    [
      'a duration corrected',
      doctor => Object.assign(doctor.lines[0] ?? {}, { duration: 7 }),
      ['REVISE Eye drops: 1 Tablet(s) Twice a day for 7 Day(s)'],
      0,
    ],
    ['a stop given up', doctor => doctor.consultation.discontinuedDrugs.pop(), [], 1],
  ])('prescribes and stops each drug once: %s', async (_, change, further, warnings) => {
    const doctor = await aPrescriber()
    const [stopped, revised] = doctor.board.tab.saved.map(line => line.getDisplayName() ?? '')
    await doctor.add('"Eye drops"')
    await doctor.stop(stopped ?? '')
    doctor.revise(revised ?? '', 3)
    doctor.device.server.faults.add(LOST)
    expect(await doctor.save()).toBe(false)
    const stored = doctor.atServer()
    await change(doctor)
    expect(await doctor.save()).toBe(true)
    const added = doctor.atServer().filter(order => !order.endsWith('(ended)'))
    for (const order of stored) if (added.includes(order)) added.splice(added.indexOf(order), 1)
    expect([stored.length, added, doctor.errors.length]).toEqual([3, further, warnings])
    expect(doctor.atServer()).toHaveLength(3 + further.length)
  })

  it.each([
    ['both stored', LOST, LOST],
    ['the first stored', LOST, NOT_ARRIVED],
    ['the second stored', NOT_ARRIVED, LOST],
  ])('gives each drug as it was corrected between the tries: %s', async (_, first, second) => {
    const doctor = await aPrescriber()
    const revised = doctor.board.tab.saved[1]?.getDisplayName() ?? ''
    await doctor.add('"Eye drops"')
    doctor.revise(revised, 3)
    for (const [at, fault] of [first, second].entries()) {
      doctor.device.server.faults.add(fault)
      expect(await doctor.save()).toBe(false)
      const [added, revision] = doctor.lines
      Object.assign(added ?? {}, { duration: 7 + at })
      Object.assign(revision?.uniformDosingType ?? {}, { dose: 4 + at })
    }
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    const standing = doctor.atServer().filter(order => !order.endsWith('(ended)'))
    expect(standing).toEqual([expect.stringMatching(/Eye drops: 1 .* for 8 Day/), expect.stringMatching(/: 5 /)])
  })

  it('leaves its drugs free to be saved again after another look at their tab', async () => {
    const doctor = await aPrescriber()
    const [stopped = '', revised = ''] = doctor.board.tab.saved.map(line => line.getDisplayName() ?? '')
    await doctor.add('"Eye drops"')
    await doctor.stop(stopped)
    doctor.revise(revised, 3)
    doctor.device.server.faults.add(LOST)
    expect(await doctor.save()).toBe(false)
    const stored = doctor.atServer()
    await doctor.open()
    expect(doctor.board.contextChange()).toEqual({ allow: true })
    expect([await doctor.save(), doctor.errors, doctor.atServer()]).toEqual([true, [], stored])
  })

  it('lets a drug that it has revised be stopped instead, also after another look at the tab', async () => {
    const doctor = await aPrescriber()
    const [revised = ''] = doctor.board.tab.saved.map(line => line.getDisplayName() ?? '')
    doctor.revise(revised, 3)
    doctor.device.server.faults.add(LOST)
    expect(await doctor.save()).toBe(false)
    for (const line of [...doctor.lines]) doctor.board.newOrders.remove(line)
    await doctor.stop(revised)
    await doctor.open()
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(doctor.atServer()).toEqual([expect.stringMatching(/^DISCONTINUE/), expect.stringMatching(/^REVISE .*ended/)])
  })

  it('is no refusal when the browser has repeated it by itself, and the server minds the drugs that it has', async () => {
    const doctor = await aPrescriber()
    const [stopped = ''] = doctor.board.tab.saved.map(line => line.getDisplayName() ?? '')
    await doctor.add('"Eye drops"')
    await doctor.stop(stopped)
    const { http } = doctor.page
    const { post } = http
    vi.spyOn(http, 'post').mockImplementation(async (...request) => {
      if (!request[0].endsWith('/zanvikencounter')) return post(...request)
      vi.mocked(http.post).mockRestore()
      await post(...request)
      return post(...request)
    })
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(doctor.atServer()).toEqual([expect.stringMatching(/^DISCONTINUE/), expect.stringMatching(/^NEW Eye drops/)])
  })

  it('records what was taken back in one lost try and entered again', async () => {
    const { atServer, device, enter, errors, save } = await aClinician()
    device.server.faults.add({ ...LOST, times: 2 })
    for (const certainty of ['PRESUMED', undefined, 'PRESUMED']) {
      await enter({ diagnoses: { Sprain: certainty }, tests: ['Bilirubin'] })
      await save()
    }
    expect([errors(), await atServer()]).toMatchObject([
      [],
      [{ diagnoses: ['Sprain, PRESUMED'], orders: ['Bilirubin'] }],
    ])
  })

  it('orders a test again that a lost try has withdrawn, also with another note', async () => {
    const { atServer, current, device, enter, errors, save } = await aClinician()
    await enter({ tests: ['Bilirubin'] })
    await save()
    device.server.faults.add(LOST)
    await enter({ tests: ['Bilirubin'] })
    await save()
    await enter({ tests: ['Bilirubin'] })
    current().orders[0]?.setNote('Fasting')
    await save()
    expect([errors(), await atServer()]).toMatchObject([[], [{ orders: [expect.stringContaining('Bilirubin')] }]])
  })

  it('gives a drug that was taken back in one lost try and entered again', async () => {
    const doctor = await aPrescriber()
    await doctor.add('"Eye drops"')
    for (const _ of ['given', 'taken back']) {
      doctor.device.server.faults.add(LOST)
      expect(await doctor.save()).toBe(false)
      doctor.lines.shift()
    }
    // The server takes no order of a drug in the second in which another ends.
    doctor.device.time = DateUtil.addSeconds(doctor.device.time, 60)
    await doctor.add('"Eye drops"')
    expect([await doctor.save(), doctor.errors]).toEqual([true, []])
    expect(
      doctor
        .atServer()
        .filter(order => !order.endsWith('(ended)'))
        .at(-1),
    ).toMatch(/^NEW Eye drops/)
  })

  it.each([
    ['got lost', NOT_ARRIVED],
    ['was refused', { request: POST, status: 500, times: 1 }],
    ['arrived without an answer', LOST],
  ])('gives a drug that went in a second post, which %s, although the first had arrived', async (_, fault) => {
    const doctor = await aPrescriber()
    doctor.revise('Metformin', 3)
    await doctor.add('Metformin', { start: DateUtil.addSeconds(doctor.lines[0]?.effectiveStopDate, 1) })
    doctor.consultation.consultationNote.write('Rest')
    for (const each of [{ request: POST, delay: 0, times: 1 }, fault]) doctor.device.server.faults.add(each)
    expect([(await doctor.save()) || (await doctor.save()), doctor.errors]).toEqual([true, []])
    expect(doctor.atServer()).toEqual([
      expect.stringMatching(/^NEW Metformin .* 1 Tab.* for 5 Day/),
      expect.stringMatching(/^REVISE Metformin .* 3 Tab/),
    ])
  })

  it('gives once, minutes later, what begins now and the next step behind it', async () => {
    const doctor = await aPrescriber()
    await doctor.add('"Tea"', { days: 1 })
    await doctor.save()
    doctor.device.time = DateUtil.addDays(doctor.device.time, 2)
    await doctor.reload()
    const known = doctor.board.history?.drugOrderGroups.flatMap(({ drugOrders }) => drugOrders) ?? []
    for (const line of known) if (line.getDisplayName() === 'Tea') doctor.board.actions.refill(line)
    await doctor.add('"Tea"', { dose: 2 })
    doctor.board.entry.refillConflictingDrug()
    doctor.device.server.faults.add(LOST)
    expect(await doctor.save()).toBe(false)
    const stored = doctor.atServer()
    doctor.device.time = DateUtil.addSeconds(doctor.device.time, 300)
    expect([stored.length, await doctor.save(), doctor.errors, doctor.atServer()]).toEqual([3, true, [], stored])
  })

  const notesRash = (doctor: Prescriber) => doctor.board.actions.setStopNotes(doctor.saved('Metformin'), 'Rash')

  it.each<[string, typeof NOT_ARRIVED, (doctor: Prescriber) => unknown, boolean]>([
    ['other notes', LOST, notesRash, true],
    ['other notes, when the first try never arrived', NOT_ARRIVED, notesRash, false],
  ])('says when a stop stands otherwise than the screen has it now: %s', async (_, fault, change, isTold) => {
    const doctor = await aPrescriber()
    await doctor.stop('Metformin')
    doctor.device.server.faults.add(fault)
    await doctor.save()
    change(doctor)
    const translate = vi.spyOn(doctor.page.$zanvikTranslate, 'translate')
    expect(await doctor.save()).toBe(true)
    const standing = { drug: 'Metformin 500 mg Tablet', day: DateUtil.formatDateWithoutTime(DateUtil.today()) }
    const told = doctor.errors.map(key => translate.mock.calls.find(([asked]) => asked === key))
    expect(told).toEqual(isTold ? [['CLINICAL_SAVE_STOP_STANDS_KEY', standing]] : [])
    expect(doctor.atServer()).toEqual(['DISCONTINUE Metformin 500 mg Tablet'])
  })
})

it('takes a diagnosis that is entered again to rule it out for no repetition', async () => {
  const { atServer, current, enter, save } = await aClinician()
  await enter({ diagnoses: { Sprain: 'PRESUMED' } })
  await save()
  await enter({ diagnoses: { Sprain: 'PRESUMED' } })
  for (const row of current().newlyAddedDiagnoses) row.diagnosisStatus = 'RULED OUT'
  await save()
  expect((await atServer())[0]?.diagnoses).toContain('Sprain, PRESUMED, Ruled Out Diagnosis')
})

it('records once what a device had written when its save failed', async () => {
  const { atServer, enter, errors, page, save } = await aClinician({ platform: 'chrome-app' })
  const create = page.encounterService.create.bind(page.encounterService)
  vi.spyOn(page.encounterService, 'create').mockImplementationOnce(async draft => {
    await create(draft)
    throw new Error('The queue is closed')
  })
  await enter({ values: FIRST.values, note: 'Rest' })
  await save()
  await enter({ values: { Weight: undefined } })
  await save()
  expect([errors(), await atServer()]).toMatchObject([[], [{ values: ['Consultation Note: Rest', 'Height: 160'] }]])
})
