import { expect, it, vi } from 'vitest'
import { drug } from '../../../../sandbox/server/hospital/cases/chart'
import { orderTest } from '../../../common/domain/consultation/testOrder'
import { Diagnosis } from '../../../common/domain/diagnosis'
import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { ObservationRecord } from '../../../common/records/encounter'
import { anEncounter, anObservation } from '../../../common/records/testRecords'
import { aConsultation } from '../testConsultation'
import { AccessionNotesMapper } from './accessionNotesMapper'
import { ConsultationSummaryController } from './consultationSummaryController'
import { EncounterTransactionToObsMapper } from './encounterTransactionToObsMapper'
import { ObsGroupingHelper } from './obsGroupingHelper'

const group = (name: string, ...groupMembers: ObservationRecord[]) => anObservation(name, null, { groupMembers })
const voided = anObservation('Pulse', 80, { voided: true })

it('is not empty over a test, a note, or a diagnosis that a device has saved', async () => {
  const { board, current, save } = await aConsultation({ platform: 'chrome-app' })
  const summary = await board('/consultation', ConsultationSummaryController)
  expect(summary.isConsultationTabEmpty()).toBe(true)
  orderTest(current().orders, { concept: { uuid: 'urea' } })
  expect(summary.isConsultationTabEmpty()).toBe(false)
  current().orders.pop()
  summary.onNoteChanged('Rest')
  expect(summary.isConsultationTabEmpty()).toBe(false)
  summary.onNoteChanged('')
  current().newlyAddedDiagnoses.push(Object.assign(new Diagnosis({ name: 'Bee sting' }), { isNonCodedAnswer: true }))
  await save()
  const saved = await board('/consultation', ConsultationSummaryController)
  expect(saved.currentDiagnoses.map(each => [each.getDisplayName(), saved.isNotSent(each)])).toEqual([
    ['Bee sting', true],
  ])
  expect([saved.isConsultationTabEmpty(), current().encounter.observations]).toEqual([false, []])
})

it('marks nothing as not sent that was sent while another board was open', async () => {
  const { board, current, device, save } = await aConsultation({ platform: 'chrome-app' })
  await board('/consultation', ConsultationSummaryController)
  current().newlyAddedDiagnoses.push(Object.assign(new Diagnosis({ name: 'Bee sting' }), { isNonCodedAnswer: true }))
  current().newlyAddedTreatments.push(DrugOrderViewModel.createFromContract(drug('Cetirizine 10 mg Tablet', 5)))
  await save()
  const expectMarks = async (...expected: boolean[]) => {
    const summary = await board('/consultation', ConsultationSummaryController)
    const entries = [...summary.currentDiagnoses, ...summary.savedTreatments]
    await vi.waitFor(() => expect(entries.map(entry => summary.isNotSent(entry))).toEqual(expected))
  }
  await expectMarks(true, true)
  await device.synchronise()
  await expectMarks(false, false)
})

it('reads a place that a form has recorded by its name', async () => {
  const { board, current } = await aConsultation({ platform: 'chrome-app' })
  await board('/consultation', ConsultationSummaryController)
  const concept = { uuid: 'place', name: 'Planned for', dataType: 'Complex' }
  const place = anObservation('Planned for', '2', { concept, formFieldPath: 'Pregnancy Card.1/15-0' })
  Object.assign(current(), { savedObservations: [place] })
  const summary = await board('/consultation', ConsultationSummaryController)
  const shown = () => summary.groupedObservations.map(({ groupMembers }) => groupMembers)
  await vi.waitFor(() => expect(shown()).toMatchObject([[{ value: 'OPD' }]]))
})

it('keeps what was added later to one complaint of a form with that complaint', async () => {
  const { board, current } = await aConsultation({ platform: 'chrome-app' })
  await board('/consultation', ConsultationSummaryController)
  const stored = { Fever: '3-0/1-0', 'Looks tired': '4-0', Cough: '3-1/1-0', 'Since Monday': '3-0/2-0' }
  const savedObservations = Object.entries(stored).map(([value, place], index) =>
    anObservation('Finding', value, {
      formFieldPath: `Case History.1/${place}`,
      ...(index < 3 && { encounterUuid: 'e' }),
    }),
  )
  Object.assign(current(), { savedObservations })
  const summary = await board('/consultation', ConsultationSummaryController)
  const shown = () => summary.groupedObservations[0]?.groupMembers.map(line => 'value' in line && line.value)
  await vi.waitFor(() => expect(shown()).toEqual(['Fever', 'Since Monday', 'Cough', 'Looks tired']))
})

it('words a saved dose as the medication tabs do', async () => {
  const { board, current, save } = await aConsultation({ platform: 'chrome-app' })
  await board('/consultation', ConsultationSummaryController)
  const line = DrugOrderViewModel.createFromContract(drug('Cetirizine 10 mg Tablet', 5, { dose: 1.5 }))
  current().newlyAddedTreatments.push(Object.assign(line, { asNeeded: true }))
  await save()
  const saved = await board('/consultation', ConsultationSummaryController)
  const asOnTabs = '1½ Tablet(s), Once a day, After meals, as needed, Oral - 5 Day(s)'
  await vi.waitFor(() => expect(saved.savedTreatments.map(each => each.getDescription())).toEqual([asOnTabs]))
})

it('groups each template by itself and the values of a form together, behind them, with their marks', () => {
  const onForm = (name: string, id: number, interpretation?: string) =>
    anObservation(name, id, { formFieldPath: `Triage.2/${id}-0`, interpretation })
  const vitals = () => group('Vitals', anObservation('Pulse', 80))
  const observations = [
    onForm('Pulse', 1, 'HIGH'),
    vitals(),
    anObservation('Advice', ''),
    onForm('Weight', 2, 'NORMAL'),
    vitals(),
  ]
  const signs = ['Fits', 'Bleeding'].map(name =>
    anObservation('Signs', { uuid: name, name }, { formFieldPath: 'Triage.2/3-0' }),
  )
  const seen = ['Rash', 'Fever'].map(name => anObservation('Seen', { uuid: name, name }))
  const summary = new ObsGroupingHelper({ getConfig: () => ({ Seen: { multiSelect: true } }) })
  const answers = summary.groupObservations([...signs, group('Skin', ...seen)])
  expect(answers.map(({ groupMembers }) => groupMembers.map(line => 'value' in line && line.value))).toEqual([
    ['Rash, Fever'],
    ['Fits, Bleeding'],
  ])
  const groups = summary.groupObservations(observations)
  expect(groups.map(each => `${each.conceptSetName} ${each.groupMembers.length}`)).toEqual([
    'Vitals 1',
    'Vitals 1',
    'Triage 2',
  ])
  expect(groups[2]?.groupMembers.map(member => 'abnormalObs' in member && member.abnormalObs?.value)).toEqual([
    true,
    false,
  ])
})

it('heads the values of each form with its whole name', () => {
  const observations = ['Dr. Rao.2/1-0', 'Dr. Sen.1/1-0/2-1'].map(formFieldPath =>
    anObservation('Pulse', 80, { formFieldPath }),
  )
  const groups = new ObsGroupingHelper({ getConfig: () => ({}) }).groupObservations(observations)
  expect(groups.map(({ conceptSetName }) => conceptSetName)).toEqual(['Dr. Rao', 'Dr. Sen'])
})

it('lists the standing observations of encounters with their provider, several answers as one', () => {
  const signs = ['Fits', 'Bleeding'].map(value => anObservation('Signs', value))
  const encounters = [
    anEncounter({ observations: [group('Gone', group('Inner', voided)), group('Visit', voided, ...signs)] }),
    anEncounter({ encounterTypeUuid: 'registration', observations: [anObservation('Fee', 10)] }),
  ]
  const mapped = new EncounterTransactionToObsMapper().map(encounters, ['registration'], {
    Signs: { multiSelect: true },
  })
  expect(mapped).toMatchObject([{ concept: { name: 'Visit' }, provider: { name: 'Nurse Tamang' } }])
  expect(mapped[0]?.groupMembers?.map(each => (each.getDisplayValue as () => unknown)())).toEqual(['Fits, Bleeding'])
})

it('gives an accession the notes of its validations, the latest first', () => {
  const note = (text: string, dateTime: number, accessionUuid = 'a') => ({ text, dateTime, accessionUuid })
  const encounters = [
    anEncounter({
      encounterTypeUuid: 'v',
      accessionNotes: [note('second', 2), note('first', 1), note('lost', 3, 'b')],
    }),
    anEncounter({ encounterTypeUuid: 'v', accessionNotes: [note('third', 2)] }),
    anEncounter({ encounterTypeUuid: 'other', accessionNotes: [note('no validation', 9)] }),
  ]
  const mapper = new AccessionNotesMapper({ getValidationEncounterTypeUuid: () => 'v' })
  expect(mapper.map(encounters, [{ accessionUuid: 'a' }])).toMatchObject([
    { accessionNotes: [{ text: 'third' }, { text: 'second' }, { text: 'first' }] },
  ])
})
