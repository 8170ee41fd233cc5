import { describe, expect, it } from 'vitest'
import type { EncounterTransaction, TestOrderRecord } from '../../records/encounter'
import { aConcept, anEncounter, anObservation } from '../../records/testRecords'
import { Diagnosis } from '../diagnosis'
import { DiagnosisMapper } from '../diagnosisMapper'
import { aLine, aSavedLine, PARACETAMOL } from '../orders/drugs/testLines'
import { RetrospectiveEntry } from '../retrospectiveEntry'
import type { Consultation } from './consultation'
import { ConsultationMapper } from './consultationMapper'
import { EncounterTransactionMapper } from './encounterTransactionMapper'
import { Notifier } from './notifier'
import { orderTest, withdrawTest } from './testOrder'

const NOTE = aConcept('Consultation Note')
const LAB_NOTE = aConcept('Lab Order Notes')
const mapper = new ConsultationMapper([], [], NOTE, LAB_NOTE)
const loaded = (changes: Partial<EncounterTransaction> = {}) => mapper.map(anEncounter(changes))
const sent = (consultation: Consultation) => new EncounterTransactionMapper().map(consultation, { uuid: 'p' }, 'opd')
const aTest = (name: string, more: Partial<TestOrderRecord> = {}) => ({ concept: { uuid: name, name }, ...more })
const group = (name: string, ...groupMembers: ReturnType<typeof anObservation>[]) =>
  anObservation(name, null, { groupMembers })

describe('an encounter becomes a consultation', () => {
  it('takes the notes out of the observations, and nothing that is voided', () => {
    const pulse = anObservation('Pulse', 80)
    const note = anObservation('', 'Rest', { concept: { uuid: NOTE.uuid } })
    const labNote = anObservation('', 'Old', { concept: { uuid: LAB_NOTE.uuid }, voided: true })
    const consultation = loaded({ observations: [labNote, anObservation('Weight', 5, { voided: true }), note, pulse] })
    expect(consultation.observations).toMatchObject([pulse])
    expect(consultation.consultationNote).toMatchObject({ uuid: note.uuid, value: 'Rest' })
    expect(consultation.labOrderNote).toMatchObject({ concept: { uuid: LAB_NOTE.uuid }, uuid: undefined })
  })

  it('keeps the orders that have not ended, and of a revised drug the revision', () => {
    const drug = { drug: PARACETAMOL, encounterUuid: 'e' }
    const consultation = loaded({
      orders: [
        aTest('urgent', { uuid: '1', urgency: 'STAT' }),
        aTest('voided', { uuid: '2', voided: true, urgency: 'ROUTINE' }),
        aTest('stopped', { uuid: '3', dateStopped: '2026-03-01' }),
        aTest('stop', { uuid: '4', action: 'DISCONTINUE' }),
      ],
      drugOrders: [
        { ...drug, uuid: 'first' },
        { ...drug, uuid: 'second', action: 'REVISE', previousOrderUuid: 'first' },
        { ...drug, uuid: 'stop', action: 'DISCONTINUE' },
        { drug: PARACETAMOL },
      ],
    })
    expect(consultation.orders.map(({ isUrgent, name }) => `${name} ${isUrgent}`)).toEqual([
      'urgent true',
      'voided false',
    ])
    expect(consultation.investigations.map(({ uuid }) => uuid)).toEqual(['1', '3', '4'])
    expect(consultation.treatmentDrugs).toMatchObject([{ uuid: 'second' }, { isNotSent: true }])
  })

  it('marks a drug as stopped when its stop is saved, but not sent yet', () => {
    const drugOrders = [
      { drug: PARACETAMOL, uuid: 'stopped' },
      { drug: PARACETAMOL, action: 'DISCONTINUE' as const, previousOrderUuid: 'stopped', dateStopped: '2026-03-01' },
      { drug: PARACETAMOL, uuid: 'taken' },
    ]
    expect(loaded({ drugOrders }).treatmentDrugs.map(line => [line.uuid, line.isDiscontinuedOrStopped()])).toEqual([
      ['stopped', true],
      ['taken', false],
    ])
  })

  it('reads the results of the last group of samples, with comments as notes', () => {
    const test = { ...group('Urea', anObservation('COMMENTS', 'Repeated')), value: 90, comments: 'A' }
    const observations = [group('Lab Samples', group('Old')), group('Lab Samples', group('Kidney Function', test))]
    const [panel, ...others] = loaded({ observations }).labResults
    expect([panel?.isPanel(), panel?.isAbnormal(), others]).toEqual([true, false, []])
    expect(panel?.members).toMatchObject([{ name: 'Urea', value: 90, notes: ['Repeated'], members: [] }])
    expect(panel?.members[0]?.isAbnormal()).toBe(true)
  })

  it('takes an answer without lists, and a server without the notes, for an empty consultation', () => {
    const consultation = new ConsultationMapper([], [], [], []).map({})
    expect(sent(consultation)).toMatchObject({ zanvikDiagnoses: [], orders: [], drugOrders: [] })
  })
})

describe('a consultation becomes a save', () => {
  const past = RetrospectiveEntry.createFrom(new Date(2026, 2, 1))
  it.each([
    [undefined, 'Outreach', false, { visitType: 'Clinic', locationUuid: 'login' }],
    [past, 'Outreach', false, { visitType: 'Outreach' }],
    [past, undefined, false, { visitType: 'OPD' }],
    [undefined, undefined, true, { locationUuid: 'ward' }],
  ])('chooses visit type and place, case %#', (entry, typeOfPast, isEdit, expected) => {
    const consultation = loaded({ locationUuid: 'ward', visitType: 'IPD' })
    const patient = { uuid: 'p' }
    expect(
      new EncounterTransactionMapper().map(consultation, patient, 'login', entry, typeOfPast, 'Clinic', isEdit, 'tb'),
    ).toMatchObject({ ...expected, context: { patientProgramUuid: 'tb' } })
  })

  it('sends new diagnoses and edited ones, without a date and without the marks of the board', () => {
    const consultation = loaded()
    const typed = Object.assign(new Diagnosis({ name: 'Bee sting ' }, 'PRIMARY', 'PRESUMED'), {
      isNonCodedAnswer: true,
    })
    const coded = Object.assign(new Diagnosis({ name: 'Malaria', uuid: 'm' }), { diagnosisStatus: 'RULED OUT' })
    const saved = (existingObs: string) => new DiagnosisMapper('').mapDiagnosis({ existingObs, diagnosisDateTime: 1 })
    consultation.newlyAddedDiagnoses = [typed, coded]
    consultation.savedDiagnosesFromCurrentEncounter = [saved('a'), Object.assign(saved('b'), { isDirty: true })]
    const diagnoses = JSON.parse(JSON.stringify(sent(consultation).zanvikDiagnoses))
    expect(diagnoses).toMatchObject([
      { existingObs: 'b', diagnosisDateTime: null },
      { freeTextAnswer: 'Bee sting', order: 'PRIMARY', existingObs: null, diagnosisDateTime: null },
      { codedAnswer: { uuid: 'm' }, diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' } },
    ])
    expect(diagnoses[0]).not.toHaveProperty('isDirty')
  })

  it('says of tests only what is new, changed or withdrawn', () => {
    const atServer = ['kept', 'revived', 'changed', 'stopped'].map(name => aTest(name, { uuid: `order ${name}` }))
    const consultation = loaded({ orders: [...atServer, aTest('unsent'), aTest('unsent again', { urgency: 'STAT' })] })
    const { orders } = consultation
    for (const order of orders.slice(2, 4)) order.setNote('Fasting')
    orderTest(orders, aTest('by mistake'))
    for (const name of ['revived', 'stopped', 'unsent', 'unsent again', 'by mistake']) withdrawTest(orders, name)
    for (const name of ['revived', 'unsent again']) orderTest(orders, aTest(name))
    orderTest(orders, { concept: { uuid: 'new', displayName: 'Hb' } })
    expect(sent(consultation).orders).toMatchObject([
      { action: 'REVISE', previousOrderUuid: 'order changed', commentToFulfiller: 'Fasting' },
      { action: 'DISCONTINUE', previousOrderUuid: 'order stopped' },
      { concept: { uuid: 'unsent again' }, urgency: null },
      { concept: { uuid: 'new', name: 'Hb' } },
      { action: 'DISCONTINUE', concept: { uuid: 'unsent' } },
    ])
  })

  it('sends new drugs before stops, and the marks on orders behind the notes', () => {
    const consultation = loaded()
    consultation.newlyAddedTreatments = [aLine()]
    consultation.removableDrugs = [{ action: 'DISCONTINUE' }]
    const dispensed = aSavedLine({ orderAttributes: [{ name: 'Dispensed', value: 'true' }] })
    consultation.drugOrdersWithUpdatedOrderAttributes = { saved: dispensed }
    const { drugOrders, observations } = sent(consultation)
    expect(drugOrders).toMatchObject([{ drug: PARACETAMOL, duration: 5 }, { action: 'DISCONTINUE' }])
    expect(observations?.map(({ concept }) => concept.uuid)).toEqual([NOTE.uuid, LAB_NOTE.uuid, 'dispensed'])
  })
})

it('fires a handler that was registered again in its first place', () => {
  const notifier = new Notifier()
  const fired: string[] = []
  for (const name of ['diagnosis 1', 'disposition 1', 'diagnosis 2'])
    notifier.register(name.slice(0, -2), () => fired.push(name))
  notifier.fire()
  expect(fired).toEqual(['diagnosis 2', 'disposition 1'])
})
