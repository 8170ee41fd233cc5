import { describe, expect, it, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { withoutVoided } from '../../../../sandbox/server/hospital/records/findings'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import { platforms } from '../../../../tests/device/testDevice'
import type { ConceptSetSection } from '../../../common/conceptSet/sections/conceptSetSection'
import { isStanding } from '../../../common/conceptSet/sections/sectionValues'
import type { ConceptSetTreeNode } from '../../../common/conceptSet/tree/treeNode'
import { orderTest, withdrawTest } from '../../../common/domain/consultation/testOrder'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { withdrawalOf } from '../../../common/domain/merge/testOrders'
import type { EncounterTransaction, ObservationRecord } from '../../../common/records/encounter'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import { generateUuid } from '../../../common/util/uuid'
import { readAgain } from '../consultationInitialization'
import { DiagnosisController } from '../diagnosis/diagnosisController'
import { DispositionController } from '../disposition/dispositionController'
import { InvestigationController } from '../investigations/investigationController'
import type { Selectable } from '../investigations/selectable'
import { ConceptSetPageController } from '../observations/conceptSetPageController'
import { ConsultationSummaryController } from '../summary/consultationSummaryController'
import { aConsultation, settled } from '../testConsultation'

const test = (name: string) => ({ concept: { uuid: conceptUuid(name), name } })
const withValue = (
  observations: readonly ObservationRecord[] = [],
  old: unknown,
  value: unknown,
): ObservationRecord[] =>
  observations.map(each =>
    each.value === old ? { ...each, value } : { ...each, groupMembers: withValue(each.groupMembers, old, value) },
  )

const withPulse120 = (each: ObservationRecord): ObservationRecord => ({
  ...each,
  value: each.concept.name === 'Pulse' ? 120 : each.value,
  groupMembers: each.groupMembers?.map(withPulse120),
})

const withoutEach = (each: ObservationRecord, names: readonly string[]): ObservationRecord => ({
  ...each,
  voided: names.includes(String(each.concept.name)),
  groupMembers: each.groupMembers?.map(member => withoutEach(member, names)),
})

type Work = Awaited<ReturnType<typeof aConsultation>>

const nodesIn = (nodes: readonly ConceptSetTreeNode[] = []): ConceptSetTreeNode[] =>
  nodes.flatMap(node => [node, ...('groupMembers' in node ? nodesIn(node.groupMembers) : [])])

async function enterInto({ board }: Work, values: Record<string, number | undefined>, form = 'Nutrition') {
  const templates = await board('/concept-set-group/observations', ConceptSetPageController)
  const section = templates.filterTemplates().find(({ label }) => label === form) as ConceptSetSection
  templates.addTemplate(section)
  const shown = templates.catalogue.selection.find(({ label }) => label === form) as ConceptSetSection
  await shown.open({ patient: templates.patient })
  for (const node of nodesIn(shown.form?.rootObservation?.groupMembers))
    if (node.concept.name in values) Object.assign(node, { value: values[node.concept.name] })
}

describe.each(platforms)('a consultation that stays open on %s', platform => {
  it.each([false, true])('takes back nothing that another window has changed; pushes between: %s', async pushes => {
    const work = await aConsultation({ platform })
    const { atServer, board, current, device, page, save } = work
    async function inOtherWindow(change: (loaded: EncounterTransaction) => Partial<EncounterTransaction>) {
      const { encounterUuid, patientUuid } = current().encounter as EncounterTransaction
      const loaded = (await device.store.getEncounterByEncounterUuid(encounterUuid))?.encounter as EncounterTransaction
      await page.encounterService.create({ encounterUuid, patientUuid, ...change(loaded) })
    }
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    await save()
    await inOtherWindow(() => ({ orders: [test('Urea'), test('X-Ray Chest')], disposition: { code: 'ADMIT' } }))
    await enterInto(work, { Height: 160, Weight: 500 })
    await save()
    if (pushes) await device.synchronise()
    await inOtherWindow(({ observations }) => ({
      observations: withValue(withValue(observations, 500, 50), 'Rest', 'Walk'),
      orders: [withdrawalOf(test('Urea')), { ...test('X-Ray Chest'), urgency: 'STAT' }],
      disposition: { code: 'TRANSFER' },
    }))
    if (pushes) await device.synchronise()

    await enterInto(work, { Height: 165 })
    await save()
    expect(await atServer()).toMatchObject([
      {
        values: ['Consultation Note: Walk', 'Height: 165', 'Weight: 50'],
        orders: ['X-Ray Chest, urgent'],
        disposition: ['TRANSFER'],
      },
    ])
  })

  it('clears a value once, and not again what another window has entered in its place', async () => {
    const work = await aConsultation({ platform })
    const { atServer, board, current, page, save } = work
    await enterInto(work, { Height: 160, Weight: 50 })
    await save()
    const { encounterUuid, observations, patientUuid } = current().encounter as EncounterTransaction
    await enterInto(work, { Height: undefined })
    await save()
    await page.encounterService.create({ encounterUuid, patientUuid, observations: withValue(observations, 160, 165) })
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    await save()
    expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Rest', 'Height: 165', 'Weight: 50'] }])
  })
})

describe.each([...platforms, 'online'] as const)(
  'a consultation that is open on %s while a colleague works',
  platform => {
    it('has a field for each note that she and he have written without having seen the other', async () => {
      const { atServer, board, current, device, open, save } = await aConsultation({ platform })
      const { accounts, encounters } = device.server.hospital
      const openTests = async () => {
        const tests = await board('/investigation', InvestigationController)
        await settled(tests.picker)
        return tests
      }
      const tests = await openTests()
      tests.toggle(tests.picker.value?.allSelectables().find(({ name }) => name === 'Urea') as Selectable)
      await save()
      await atServer()
      await openTests()
      const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const observations = [
        { ...test('Consultation Note'), value: 'Cough for a week' },
        { ...test('Lab Order Notes'), value: 'Fasting' },
      ]
      if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
      current().labOrderNote.write('Urgent')
      ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Allergic to penicillin')
      await save()
      await atServer()
      await open(dashboardOf(cases.longTerm))
      const summary = await board('/consultation', ConsultationSummaryController)
      const notes = () =>
        [current().consultationNotes, current().labOrderNotes].map(each => each.map(({ value }) => value).sort())
      expect(notes()).toEqual([
        ['Allergic to penicillin', 'Cough for a week'],
        ['Fasting', 'Urgent'],
      ])
      const [cough, fasting] = [current().consultationNotes, current().labOrderNotes].map(each =>
        each.find(({ value }) => /Cough|Fasting/.test(String(value))),
      )
      summary.onNoteChanged('Cough for a month', cough)
      fasting?.write('')
      await save()
      const values = [
        'Consultation Note: Allergic to penicillin',
        'Consultation Note: Cough for a month',
        'Lab Order Notes: Urgent',
      ]
      expect(await atServer()).toMatchObject([{ values }])
    })

    it.each([
      ['one value', ['Weight: 50']],
      ['the only value', []],
    ])(
      'adds to the form in which she has changed %s, and leaves alone where she sends the patient',
      async (_, others) => {
        const work = await aConsultation({ platform })
        const { atServer, current, device, save } = work
        const { accounts, encounters } = device.server.hospital
        const change = (changes: (stored: EncounterTransaction) => Partial<EncounterTransaction>) => {
          const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
          const nurse = accounts.find(({ username }) => username === 'nurse')
          if (nurse) device.server.hospital.saveEncounter({ ...stored, ...changes(stored) }, nurse)
        }
        await enterInto(work, { Height: 160, ...(others.length && { Weight: 50 }) })
        await save()
        await atServer()
        change(() => ({ disposition: { code: 'HOME' } }))
        await atServer()
        await work.board('/consultation', ConsultationSummaryController)
        change(({ observations }) => ({
          disposition: { code: 'ADMIT' },
          observations: withValue(observations, 160, 165).map(each => ({ ...each, observationDateTime: new Date() })),
        }))
        await enterInto(work, { 'Upper Arm Circumference': 20 })
        await save()
        expect(await atServer()).toMatchObject([
          { values: ['Height: 165', 'Upper Arm Circumference: 20', ...others], disposition: ['ADMIT'] },
        ])
        expect(encounters.find(String(current().encounterUuid))?.observations?.filter(isStanding)).toHaveLength(1)
      },
    )

    it.each([
      ['added', {}],
      ['corrected', { observationDateTime: new Date() }],
    ])('empties a form, but for the value that she has %s there', async (_, time) => {
      const work = await aConsultation({ platform })
      const { atServer, current, device, save } = work
      const { accounts, encounters } = device.server.hospital
      await enterInto(work, { Height: 160, ...('observationDateTime' in time && { Weight: 50 }) })
      await save()
      await atServer()
      const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const observations = stored.observations?.map(form => {
        const weight = form.groupMembers?.find(({ value }) => value === 50) ?? test('Weight')
        return { ...form, ...time, groupMembers: [{ ...weight, value: 55 }] }
      })
      if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
      await enterInto(work, { Height: undefined, Weight: undefined })
      await save()
      expect(await atServer()).toMatchObject([{ values: ['Weight: 55'] }])
    })

    it.each<[string, string, Record<string, number | undefined>, string[]]>([
      ['clears the rest of a form', 'Pulse Data', { 'Respiratory Rate': undefined }, []],
      ['clears the rest of a group in a form', 'Systolic Data', { 'Diastolic Data': undefined }, []],
      ['clears a part of a form', 'Vitals', { 'Pulse Data': undefined }, []],
      [
        'corrects a value and clears the rest',
        'Respiratory Rate',
        { 'Respiratory Rate': 17, 'Pulse Data': undefined },
        ['Respiratory Rate: 17'],
      ],
      [
        'corrects a value with a mark and clears the rest',
        'Pulse Data',
        { 'Pulse Data': 120, 'Respiratory Rate': undefined },
        ['Pulse Abnormal: true', 'Pulse: 120'],
      ],
    ])('%s, after she has cleared "%s"', async (_, hers, entries, expected) => {
      const work = await aConsultation({ platform })
      const { atServer, board, current, device, errors, save } = work
      const { accounts, encounters } = device.server.hospital
      const pressure = { 'Systolic Data': 150, 'Diastolic Data': 100 }
      await enterInto(work, hers in pressure ? pressure : { 'Pulse Data': 110, 'Respiratory Rate': 16 }, 'Vitals')
      await save()
      await atServer()
      const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const observations = stored.observations?.map(each => withoutEach(each, [hers]))
      if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
      await enterInto(work, entries, 'Vitals')
      ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
      await save()
      expect([errors(), await atServer()]).toMatchObject([[], [{ values: ['Consultation Note: Rest', ...expected] }]])
    })

    it('clears a value with a mark, which she has corrected', async () => {
      const work = await aConsultation({ platform })
      const { atServer, current, device, save } = work
      const { accounts, encounters } = device.server.hospital
      await enterInto(work, { 'Pulse Data': 110 }, 'Vitals')
      await save()
      await atServer()
      const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const observations = stored.observations?.map(withPulse120)
      if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
      await enterInto(work, { 'Pulse Data': undefined }, 'Vitals')
      await save()
      expect(await atServer()).toMatchObject([{ values: ['Pulse Abnormal: true', 'Pulse: 120'] }])
    })

    it.each([false, true])(
      'withdraws a test that she has withdrawn too, and sends the patient elsewhere; measured: %s',
      async measured => {
        const work = await aConsultation({ platform })
        const { atServer, board, current, device, save } = work
        const { accounts, encounters } = device.server.hospital
        await board('/consultation', ConsultationSummaryController)
        orderTest(current().orders, test('Haemoglobin'))
        await save()
        await atServer()
        const next = await board('/disposition', DispositionController)
        await settled(next.choices)
        const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
        const nurse = accounts.find(({ username }) => username === 'nurse')
        const orders = [{ ...withdrawalOf(test('Haemoglobin')), previousOrderUuid: stored.orders?.[0]?.uuid }]
        if (nurse) device.server.hospital.saveEncounter({ ...stored, orders }, nurse)
        withdrawTest(current().orders, conceptUuid('Haemoglobin'))
        next.choose('ADMIT')
        if (measured) await enterInto(work, { Height: 160 })
        // The server refuses the second withdrawal, and everything with it.
        for (const _ of ['first try', 'second try']) await save()
        await atServer()
        expect(await atServer()).toMatchObject([
          { values: measured ? ['Height: 160'] : [], orders: [], disposition: ['ADMIT'] },
        ])
      },
    )

    it('sends the patient elsewhere without the note that she has written for her own choice', async () => {
      const { atServer, board, current, device, save } = await aConsultation({ platform })
      ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
      await save()
      await atServer()
      const { accounts, encounters } = device.server.hospital
      const next = await board('/disposition', DispositionController)
      await settled(next.choices)
      const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const note = { concept: test('Disposition Note').concept, value: 'Back in a week' }
      const hers = { ...stored, disposition: { code: 'HOME', additionalObs: [note] } }
      if (nurse) device.server.hospital.saveEncounter(hers, nurse)
      next.choose('ADMIT')
      next.writeNote('Ward 7')
      await save()
      await atServer()
      expect(await atServer()).toMatchObject([{ disposition: ['ADMIT', expect.stringMatching(/Ward 7$/)] }])
    })

    it('sends the patient elsewhere with the own note, although she has corrected the earlier one', async () => {
      const { atServer, board, current, device, save } = await aConsultation({ platform })
      const decide = async (code: string, note: string, meanwhile = () => {}) => {
        const next = await board('/disposition', DispositionController)
        await settled(next.choices)
        meanwhile()
        next.choose(code)
        next.writeNote(note)
        await save()
        await atServer()
      }
      await decide('ADMIT', 'Ward 7')
      await decide('HOME', 'Back on Monday', () => {
        const { accounts, encounters } = device.server.hospital
        const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
        const nurse = accounts.find(({ username }) => username === 'nurse')
        const additionalObs = withValue(stored.disposition?.additionalObs, 'Ward 7', 'Ward 8')
        const hers = { ...stored, disposition: { ...stored.disposition, additionalObs } }
        if (nurse) device.server.hospital.saveEncounter(hers as EncounterTransaction, nurse)
      })
      expect(await atServer()).toMatchObject([{ disposition: ['HOME', expect.stringMatching(/Back on Monday$/)] }])
    })
  },
)

it.each(platforms)(
  'a consultation that one account has begun on two devices is seen whole, and each entry corrected where it was saved: %s',
  async platform => {
    const work = await aConsultation({ platform })
    const { atServer, board, current, device, open, page, save } = work
    const { accounts, encounters } = device.server.hospital
    const { uuid: patientUuid } = cases.longTerm
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    for (const name of ['Haemoglobin', 'Creatinine']) orderTest(current().orders, test(name))
    await save()
    const { encounterUuid } = current()
    const prescribed = (drugNonCoded: string) => ({ drugNonCoded, duration: 5, durationUnits: 'Day(s)' })
    await page.encounterService.create({ encounterUuid, patientUuid, drugOrders: [prescribed('Balm')] })
    await atServer()
    const doctor = accounts.find(({ username }) => username === 'doctor')
    device.time = DateUtil.addSeconds(device.time, 600)
    const elsewhere = {
      encounterUuid: 'elsewhere',
      patientUuid,
      encounterDateTime: device.time.toISOString(),
      observations: [{ ...test('Consultation Note'), value: 'Cough' }],
      orders: [test('Urea'), test('Haemoglobin'), test('Creatinine')],
      zanvikDiagnoses: [{ freeTextAnswer: 'Sprain', order: 'PRIMARY', certainty: 'PRESUMED' }],
      disposition: { code: 'HOME' },
      drugOrders: [prescribed('Honey')],
    }
    if (doctor) device.server.hospital.saveEncounter(elsewhere, doctor)
    await atServer()
    await open(dashboardOf(cases.longTerm))

    const summary = await board('/consultation', ConsultationSummaryController)
    expect(summary.savedTreatments.map(drug => drug.getDrugOrderName()).sort()).toEqual(['Balm', 'Honey'])
    const note = (text: string) => current().consultationNotes.find(({ value }) => value === text)
    summary.onNoteChanged('Rest and tea', note('Rest'))
    summary.onNoteChanged('Cough for a week', note('Cough'))
    expect(
      current()
        .orders.map(({ name }) => name)
        .sort(),
    ).toEqual(['Creatinine', 'Haemoglobin', 'Urea'])
    for (const name of ['Haemoglobin', 'Creatinine']) withdrawTest(current().orders, conceptUuid(name))
    // Another window has withdrawn one of them meanwhile, where it was ordered first.
    await page.encounterService.create({ encounterUuid, patientUuid, orders: [withdrawalOf(test('Creatinine'))] })
    orderTest(current().orders, test('X-Ray Chest'))
    const [sprain] = current().savedDiagnosesFromCurrentEncounter
    Object.assign(sprain as Diagnosis, { certainty: 'CONFIRMED', isDirty: true })
    const next = await board('/disposition', DispositionController)
    await settled(next.choices)
    next.choose('ADMIT')
    for (const _ of ['corrected', 'saved again']) await save()
    expect(
      current()
        .consultationNotes.map(({ value }) => value)
        .sort(),
    ).toEqual(['Cough for a week', 'Rest and tea'])
    expect(await atServer()).toMatchObject([
      {
        values: ['Consultation Note: Cough for a week'],
        orders: ['Urea', 'X-Ray Chest'],
        diagnoses: ['Sprain, CONFIRMED'],
        disposition: ['ADMIT'],
      },
      { values: ['Consultation Note: Rest and tea'], orders: [], diagnoses: [], disposition: [] },
    ])
    expect(encounters.of(patientUuid)[0]?.encounterUuid).toBe('elsewhere')
  },
)

it('keeps what is typed on a board while an earlier opening still waits for its answer', async () => {
  const work = await aConsultation()
  const { atServer, board, current, device, header, page, save } = work
  const { accounts, encounters } = device.server.hospital
  const summary = await board('/consultation', ConsultationSummaryController)
  summary.onNoteChanged('Rest')
  await save()
  const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
  const nurse = accounts.find(({ username }) => username === 'nurse')
  if (nurse) device.server.hospital.saveEncounter({ ...stored, disposition: { code: 'HOME' } }, nurse)
  const open = await board('/consultation', ConsultationSummaryController)
  const { patientUuid } = stored
  const late = readAgain(page, { configName: 'default', patientUuid }, header().inputs.consultationContext)
  open.onNoteChanged('Walk')
  await late
  await save()
  expect(await atServer()).toMatchObject([{ values: ['Consultation Note: Walk'], disposition: ['HOME'] }])
})

it.each([
  { saved: undefined, answersVoidedMembers: false, isDown: false },
  { saved: 105, answersVoidedMembers: false, isDown: false },
  { saved: 105, answersVoidedMembers: true, isDown: false },
  { saved: undefined, answersVoidedMembers: false, isDown: true },
  { saved: 105, answersVoidedMembers: true, isDown: true },
])(
  'a value that a colleague has changed does not come back online after several lost answers: $saved before, voided members shown: $answersVoidedMembers, the network stays away: $isDown',
  async ({ saved, answersVoidedMembers, isDown }) => {
    const work = await aConsultation({ habits: { answersVoidedMembers } })
    const { atServer, board, device, page, save } = work
    const { accounts, encounters } = device.server.hospital
    const questions = () => device.server.journal.requests.filter(({ path }) => /zanvikencounter\/./.test(path)).length
    const lose = async () => {
      device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
      if (isDown) device.server.faults.add({ request: 'GET *zanvikencounter/*', cut: true, times: 1 })
      device.server.journal.clear()
      await save()
      await vi.waitUntil(() => questions() > 0)
    }
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    if (saved) await enterInto(work, { 'Pulse Data': saved }, 'Vitals')
    await save()
    const { encounterUuid } = work.current()
    const change = (changes: (form: ObservationRecord) => ObservationRecord) => {
      const stored = encounters.find(String(encounterUuid)) as EncounterTransaction
      const nurse = accounts.find(({ username }) => username === 'nurse')
      const observations = withoutVoided(stored.observations ?? []).map(changes)
      if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
    }
    await enterInto(work, { 'Pulse Data': 110 }, 'Vitals')
    await lose()
    change(withPulse120)
    await lose()
    change(form => ({ ...form, observationDateTime: DateUtil.addSeconds(page.clock.now(), 60) }))
    await lose()
    await save()
    expect((await atServer())[0]?.values).toEqual(['Consultation Note: Rest', 'Pulse Abnormal: true', 'Pulse: 120'])
  },
)

it('a value that never arrived keeps its mark online, although a colleague has corrected one with the same mark', async () => {
  const work = await aConsultation({ habits: { answersVoidedMembers: true } })
  const { atServer, board, device, save } = work
  const { accounts, encounters } = device.server.hospital
  ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
  await save()
  const stored = encounters.find(String(work.current().encounterUuid)) as EncounterTransaction
  await enterInto(work, { 'Pulse Data': 110 }, 'Vitals')
  device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1 })
  await save()
  const nurse = accounts.find(({ username }) => username === 'nurse')
  const hers = (name: string) => ({ uuid: generateUuid(), ...test(name) })
  const [form, field, pulse, mark] = [hers('Vitals'), hers('Pulse Data'), hers('Pulse'), hers('Pulse Abnormal')]
  for (const [minutes, value] of [130, 140].entries()) {
    const observationDateTime = DateUtil.addSeconds(DateUtil.now(), minutes * 60)
    const holding = (group: ObservationRecord, ...members: ObservationRecord[]) => ({
      ...group,
      observationDateTime,
      groupMembers: members.map(member => ({ ...member, observationDateTime })),
    })
    const observations = [holding(form, holding(field, { ...pulse, value }, { ...mark, value: true }))]
    if (nurse) device.server.hospital.saveEncounter({ ...stored, observations }, nurse)
  }
  await save()
  const marks = ['Pulse Abnormal: true', 'Pulse Abnormal: true']
  expect((await atServer())[0]?.values).toEqual(['Consultation Note: Rest', ...marks, 'Pulse: 110', 'Pulse: 140'])
})

it.each(platforms)(
  'a diagnosis that a colleague has deleted does not come back on %s after an answer that was lost',
  async platform => {
    const work = await aConsultation({ platform })
    const { atServer, board, current, device, save } = work
    const { accounts, encounters } = device.server.hospital
    ;(await board('/consultation', ConsultationSummaryController)).onNoteChanged('Rest')
    await save()
    await atServer()
    await enterInto(work, { Height: 160 })
    const diagnoses = await board('/diagnosis', DiagnosisController)
    const [row] = diagnoses.rows as [Diagnosis]
    diagnoses.type(row, 'Tired')
    diagnoses.toggleAccepted(row)
    diagnoses.change(row, { order: 'PRIMARY', certainty: 'PRESUMED' })
    await save()
    device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
    expect(await atServer()).toMatchObject([{ diagnoses: [expect.stringContaining('Tired')] }])
    const stored = encounters.find(String(current().encounterUuid)) as EncounterTransaction
    const nurse = accounts.find(({ username }) => username === 'nurse')
    const zanvikDiagnoses = stored.zanvikDiagnoses?.map(each => ({ ...each, voided: true, diagnosisDateTime: null }))
    if (nurse) device.server.hospital.saveEncounter({ ...stored, zanvikDiagnoses }, nurse)
    expect(await atServer()).toMatchObject([{ diagnoses: [], values: ['Consultation Note: Rest', 'Height: 160'] }])
  },
)
