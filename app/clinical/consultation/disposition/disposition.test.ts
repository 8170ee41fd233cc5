/*
 * Checks which dispositions are offered for a stay, how their codes are read, and what a save
 * makes of a choice and its note. The first tests feed plain data to offeredIn and the mapper; the
 * others run the controller against the sandbox server. There a board is opened, its choices are
 * awaited, and only then is it read or changed, since the actions on offer are empty until the
 * load has ended.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Account } from '../../../../sandbox/server/hospital/accounts'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { dashboardOf } from '../../../../tests/device/clinicalPage'
import type { EncounterTransaction, VisitRecord } from '../../../common/records/encounter'
import { VisitSummary } from '../../../common/uiHelper/display/visitSummary'
import type { BoardInputs } from '../boardState'
import { aConsultation, settled } from '../testConsultation'
import { DispostionActionMapper, offeredIn } from './dispositionActions'
import { DispositionController } from './dispositionController'

const details = { uuid: 'stay' }

// The third row expects an empty name: the step after a discharge is "Undo Discharge", which the
// list below lacks, so offeredIn puts a blank action in its place. In the fourth row the stop date
// outweighs the admission, and the patient counts as outside.
it.each([
  [undefined, ['Admit Patient']],
  [{ admissionDetails: details }, ['Transfer Patient', 'Discharge Patient']],
  [{ admissionDetails: details, dischargeDetails: details }, ['']],
  [{ admissionDetails: details, stopDateTime: 1 }, ['Admit Patient']],
])('offers the steps of a stay that can follow %j', (visit, steps) => {
  // Discharge stands before Transfer here but after it in the expected rows: the order of the
  // steps comes from the table of steps, not from the server's list.
  const all = ['Admit Patient', 'Discharge Patient', 'Home Care', 'Transfer Patient'].map(name => ({
    name,
    code: name,
  }))
  expect(offeredIn(visit && new VisitSummary(visit), all).map(({ name }) => name)).toEqual(['Home Care', ...steps])
})

// In the first row two mappings have the right source and the later one wins; cutting at the
// colons leaves " ADMIT ", which is trimmed. In the second the colon inside the name leaves "
// ADMIT (Admit", and the cut at " (" removes the rest.
it.each([
  [['org.openmrs.module.emrapi: OLD', 'org.openmrs.module.emrapi: ADMIT :x', 'other: 12'], 'ADMIT'],
  [['org.openmrs.module.emrapi: ADMIT (Admit: to a ward (any))'], 'ADMIT'],
  [undefined, ''],
])('takes the code from the last mapping of its own source, without its name: %j', (displays, code) => {
  const mappings = displays?.map(display => ({ display }))
  expect(new DispostionActionMapper().map([{ name: { name: 'Admit' }, mappings }])).toMatchObject([{ code }])
})

it('offers what can follow now, although her page stood open while she got a bed, went home and came back', async () => {
  const patient = cases.tuberculosis
  const { board, device } = await aConsultation({ patient })
  const { hospital } = device.server
  // Each call opens the board anew, so the visit is read from the server again.
  const offered = async () => {
    const opened = await board('/disposition', DispositionController)
    await settled(opened.choices)
    return opened.dispositionActions.map(({ name }) => name)
  }
  expect(await offered()).toContain('Admit Patient')
  const [visit] = hospital.visits.of(patient.uuid) as [VisitRecord]
  const stay = { encounterUuid: '', patientUuid: patient.uuid, visitUuid: visit.uuid, encounterType: 'ADMISSION' }
  hospital.saveEncounter(stay as EncounterTransaction, hospital.accounts[0] as Account)
  expect(await offered()).toContain('Discharge Patient')
  // With a stop date on the visit that the page knows, readVisit has to look for the active one in
  // the visit history. It finds the visit opened on the next line, in which she has no bed yet.
  hospital.visits.write({ ...hospital.visits.find(visit.uuid), uuid: visit.uuid, stopDatetime: visit.startDatetime })
  hospital.visits.open({ patientUuid: patient.uuid, type: 'OPD', start: device.time })
  expect(await offered()).toContain('Admit Patient')
})

// The silent server loses the race against the pause, the lost one ends in the catch. Both ways
// lead to the visit summary that the page was opened with.
it.each([
  ['is silent', { until: new Promise(() => {}) }],
  ['is gone', { cut: true }],
])('goes by what was known of her stay when the server %s', async (_, trouble) => {
  const patient = cases.inpatient
  const { board, device, open, page } = await aConsultation({ patient })
  await settled((await board('/disposition', DispositionController)).choices)
  const inputs = (await open(dashboardOf(patient, '/disposition'))) as unknown as BoardInputs
  device.server.faults.add({ request: '*/visit/summary', ...trouble })
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // Started by hand after the clock is faked, so that its wait runs on that clock.
  const opened = new DispositionController(page, inputs)
  opened.start()
  // Goes beyond the 3000 of PATIENCE, after which the board stops waiting for the visit.
  await vi.advanceTimersByTimeAsync(5000)
  expect(opened.dispositionActions.map(({ name }) => name)).toContain('Discharge Patient')
})

it('knows the steps of a stay where the server tells them in the language of the user', () => {
  const steps = ['Admit Patient', 'Transfer Patient', 'Discharge Patient', 'Undo Discharge', 'Home Care']
  const answers = steps.map(name => ({
    name: { name: `${name} (fr)` },
    names: [{ name, locale: 'en', conceptNameType: 'FULLY_SPECIFIED' }],
  }))
  // The steps are recognised by their English names but shown under the translated ones. Without a
  // visit only the admission can follow; the other three are still known as steps and left out.
  const offered = offeredIn(undefined, new DispostionActionMapper().map(answers))
  expect(offered.map(({ name }) => name)).toEqual(['Home Care (fr)', 'Admit Patient (fr)'])
})

async function withSaved(action: string, options?: Parameters<typeof aConsultation>[0]) {
  const work = await aConsultation(options)
  const open = async () => {
    const board = await work.board('/disposition', DispositionController)
    await settled(board.choices)
    return board
  }
  const first = await open()
  // Looks through all actions that were read, not only those on offer, so a test can save one that
  // the stay does not allow. The choice comes before the note because choose empties the note.
  first.choose(first.choices.value?.actions.find(({ name }) => name === action)?.code ?? null)
  first.writeNote('Ward 7')
  await work.save()
  // Saves first and then reads from the server, so whatever the open board has changed is
  // included.
  const saved = async () => (await work.save().then(work.atServer)).map(({ disposition }) => disposition)
  return { ...work, open, saved }
}

it.each(['online', 'android'] as const)(
  'corrects the note, drops it with its choice, and cancels: %s',
  async platform => {
    const { open, saved } = await withSaved('Admit Patient', { platform })
    ;(await open()).writeNote('Ward 2')
    // One note, not two: the new text is laid over the saved observation.
    expect(await saved()).toEqual([['ADMIT', 'Disposition Note: Ward 2']])
    ;(await open()).writeNote(' \n')
    expect(await saved()).toEqual([['ADMIT']])
    ;(await open()).writeNote('Ward 3')
    await saved()
    ;(await open()).choose('HOME')
    // "Ward 3" is gone because choose replaced it with an empty note.
    expect(await saved()).toEqual([['HOME']])
    const board = await open()
    board.choose(null)
    // Holds before the save: the code is already null while the consultation still has its
    // disposition.
    expect(board.showWarningForEarlierDispositionNote()).toBe(true)
    expect(await saved()).toEqual([[]])
  },
)

it('shows a saved action that is not on offer, and looking at it changes nothing', async () => {
  const { open, saved } = await withSaved('Discharge Patient')
  const board = await open()
  expect([board.dispositionActions.at(-1)?.name, board.dispositionNote]).toEqual(['Discharge Patient', 'Ward 7'])
  // Nothing was typed or chosen, so saveDispositions returns before it touches the disposition.
  expect(await saved()).toEqual([['DISCHARGE', 'Disposition Note: Ward 7']])
})

it('shows what is saved when the choices need the server, and leaves it alone', async () => {
  const { board, current, device, save } = await aConsultation({ platform: 'chrome-app' })
  await board('/consultation', class {})
  const additionalObs = [{ concept: { uuid: 'note' }, value: 'Ward 7' }]
  current().disposition = { code: 'ADMIT', conceptName: 'Admit Patient', additionalObs }
  await save()
  device.loseServer()
  const shown = await board('/disposition', DispositionController)
  await settled(shown.choices)
  // Without choices the name comes from the recorded conceptName, and the note is the first one
  // not voided, as no concept is known to pick it by.
  expect(shown).toMatchObject({
    choices: { state: 'needsServer' },
    canChange: false,
    dispositionActions: [{ name: 'Admit Patient' }],
    dispositionNote: 'Ward 7',
  })
  await save()
  expect(current().disposition).toMatchObject({ code: 'ADMIT', conceptName: 'Admit Patient', additionalObs })
  expect(current().disposition?.voided).toBeUndefined()
})
