import { expect, it, vi } from 'vitest'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { aConsultation } from '../testConsultation'
import { codeIn, DiagnosisController, nameIn } from './diagnosisController'

const RATED = { order: 'PRIMARY', certainty: 'PRESUMED' }

async function aBoard() {
  const work = await aConsultation()
  const open = () => work.board('/diagnosis', DiagnosisController)
  return { ...work, open, diagnoses: await open() }
}

function typeNew(board: DiagnosisController, text: string): Diagnosis {
  const row = board.rows.find(each => each.isEmpty()) as Diagnosis
  board.type(row, text)
  return row
}

async function find(board: DiagnosisController, row: Diagnosis, term: string) {
  const suggestions = board.cleanOutDiagnosisList(await board.getDiagnosis({ term }))
  const [first] = suggestions
  if (first) {
    board.type(row, first.value)
    board.choose(row, first)
  }
  return suggestions.map(({ value }) => value)
}

const past = (board: DiagnosisController, name: string) =>
  board.consultation.pastDiagnoses.find(row => row.getDisplayName() === name) as Diagnosis

it('always has one empty row, and a retyped name loses its own code and no other', async () => {
  const { diagnoses: board } = await aBoard()
  const [first, second, third] = ['a', 'b', 'c'].map(text => typeNew(board, text)) as [Diagnosis, Diagnosis, Diagnosis]
  await find(board, second, 'malaria')
  await find(board, third, 'asthma')
  board.type(first, '')
  expect(board.rows.map(nameIn)).toEqual(['', 'Malaria', 'Asthma'])
  board.type(second, 'Malar')
  expect(board.rows.map(row => [nameIn(row), Boolean(codeIn(row))])).toEqual([
    ['Malar', false],
    ['Asthma', true],
    ['', false],
  ])
})

it('codes a synonym, keeps what was said of the row, and offers no concept twice', async () => {
  const { atServer, diagnoses: board, save } = await aBoard()
  await vi.waitUntil(() => board.isStatusConfigured())
  const row = typeNew(board, 'ente')
  board.toggleAccepted(row)
  board.change(row, { ...RATED, diagnosisStatus: 'RULED OUT', comments: 'Widal negative' })
  expect(await find(board, row, 'enteric')).toEqual(['Enteric Fever=>Typhoid Fever'])
  expect([nameIn(row), row.comments]).toEqual(['Enteric Fever', 'Widal negative'])
  expect(board.cleanOutDiagnosisList(await board.getDiagnosis({ term: 'typhoid' }))).toEqual([])
  await save()
  expect(await atServer()).toMatchObject([{ diagnoses: ['Typhoid Fever, PRESUMED, Ruled Out Diagnosis'] }])
})

it('refuses a save with one message for each thing that is wrong, until it is mended', async () => {
  const { atServer, diagnoses: board, errors, save } = await aBoard()
  const [fever, again] = [typeNew(board, 'Fever'), typeNew(board, 'fever')]
  const refusal = async () => save().then(errors)
  expect(await refusal()).toEqual(['A diagnosis is entered twice. Please remove one.'])
  board.remove(again)
  board.change(fever, RATED)
  expect(await refusal()).toEqual(['Please correct what is marked in red.'])
  board.toggleAccepted(fever)
  const blank = board.rows.at(-1) as Diagnosis
  board.change(blank, { comments: 'Since the rains' })
  board.type(fever, 'High fever')
  expect(await refusal()).toEqual(['Please correct what is marked in red.'])
  board.change(blank, { comments: '' })
  const saved = past(board, 'Hypertension')
  board.change(saved, { order: undefined })
  expect([await refusal(), saved.show, await atServer()]).toEqual([['Please correct what is marked in red.'], true, []])
  board.change(saved, { order: 'PRIMARY' })
  expect(await refusal()).toEqual([])
})

it('says when the statuses of a diagnosis could not be read, and reads them again', async () => {
  const { device, diagnoses: board, open } = await aBoard()
  await vi.waitUntil(() => board.isStatusConfigured())
  const comeBack = device.loseServer()
  const next = await open()
  await vi.waitUntil(() => next.lacksStatuses)
  comeBack()
  await next.readStatuses()
  expect([next.lacksStatuses, next.isStatusConfigured()]).toEqual([false, true])
})

it('deletes a saved diagnosis without losing the change of another, which is then saved as a revision', async () => {
  const { device, diagnoses: board, errors, open, save } = await aBoard()
  board.change(past(board, 'Hypertension'), { certainty: 'CONFIRMED' })
  const comeBack = device.loseServer()
  await board.deleteDiagnosis(past(board, 'Diabetes Mellitus'))
  expect(errors()).toEqual([expect.stringContaining('may not have been deleted')])
  expect(past(board, 'Diabetes Mellitus').voided).toBe(false)
  comeBack()
  await board.deleteDiagnosis(past(board, 'Diabetes Mellitus'))
  expect(errors()).toEqual([])
  await save()
  expect((await open()).consultation).toMatchObject({
    pastDiagnoses: [],
    savedDiagnosesFromCurrentEncounter: [
      { certainty: 'CONFIRMED', isDirty: false, firstDiagnosis: { certainty: 'PRESUMED', revised: true } },
    ],
  })
})

it('labels every match, by its synonym where that is what was found', async () => {
  const { diagnoses: board } = await aBoard()
  const matches = ['Fever', 'Pyrexia'].map(matchedName => ({ conceptName: 'Fever', conceptUuid: 'fever', matchedName }))
  expect(board.cleanOutDiagnosisList({ data: matches }).map(({ value }) => value)).toEqual(['Fever', 'Pyrexia=>Fever'])
  expect(board.processDiagnoses(matches)).toEqual([
    { value: 'Fever', concept: matches[0] },
    { value: 'Pyrexia=>Fever', concept: matches[1] },
  ])
})
