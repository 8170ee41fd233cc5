import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { expect, it, onTestFinished, vi } from 'vitest'
import { cases } from '../../../../sandbox/server/hospital/cases'
import { newEncounters, told } from '../../../../tests/consultation/records'
import { aClinicalPage, dashboardOf } from '../../../../tests/device/clinicalPage'
import { pressAt } from '../../../../tests/device/pressAt'
import { answerLoginRequests } from '../../../common/auth/leaving/loginRequests'
import { EditObservationController } from '../../../common/displayControls/editObservation/editObservationController'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import type { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { Impressions } from '../../../common/uiHelper/gallery/impressions'
import { pause } from '../../../common/util/calls/pause'
import type { ClinicalServices } from '../../clinicalServices'
import { PatientListHeaderController } from '../../header/patientListHeaderController'
import { DASHBOARD, SEARCH, VISIT } from '../../routing'
import { CustomDrugOrderHistoryController } from '../../treatment/history/customDrugOrderHistoryController'
import type { SavedOrderActions } from '../../treatment/history/savedOrderActions'
import { TreatmentController } from '../../treatment/treatmentController'
import type { TreatmentTab } from '../../treatment/treatmentTab'
import { DiagnosisController } from '../diagnosis/diagnosisController'
import { aConsultation } from '../testConsultation'
import type { ConsultationInputs } from './consultationController'

const patient = cases.longTerm
const SUMMARY = `${DASHBOARD}.summary`
const SLOW = { timeout: 10_000 }

const press = async (name: string | RegExp, place: Pick<typeof screen, 'findByRole'> = screen) =>
  fireEvent.click(await place.findByRole('button', { name }, SLOW))
const answer = async (name: string | RegExp) => press(name, within(await screen.findByRole('dialog', {}, SLOW)))
const note = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Consultation Notes' }, SLOW)

async function withUnsavedNote(options?: Parameters<typeof aClinicalPage>[0]) {
  const clinical = await aClinicalPage(options)
  const { device, page } = clinical
  const added = newEncounters(device.server, patient.uuid)
  await clinical.open(dashboardOf(patient, '/consultation'))
  clinical.draw()
  expect([(await note()).value, page.session.unsaved]).toEqual(['', false])
  fireEvent.change(await note(), { target: { value: 'Rest' } })
  expect(page.session.unsaved).toBe(true)
  return {
    ...clinical,
    /** Answers whether the move was made. */
    go: (state: string, parameters = {}) =>
      page.navigation.go(state, { configName: 'default', ...parameters }).then(
        () => true,
        () => false,
      ),
    saved: () => added().flatMap(encounter => told(encounter).values),
  }
}

it('asks once about a link, also where one has led to the screen', async () => {
  const { draw, page } = await aClinicalPage()
  const [consultation, list] = [
    `#${dashboardOf(patient, '/consultation?encounterUuid=active')}`,
    '#/default/patient/search',
  ]
  page.router.urlService.listen()
  location.hash = consultation
  await waitFor(() => expect(page.navigation.current).toBe(SUMMARY), SLOW)
  draw()
  fireEvent.change(await note(), { target: { value: 'Rest' } })
  location.hash = list
  await answer('Cancel')
  await waitFor(() => expect(location.hash).toBe(consultation))
  await act(() => pause(100))
  expect([screen.queryByRole('dialog'), location.hash]).toEqual([null, consultation])
})

it('asks before another encounter, program or enrolment takes the place of this one', async () => {
  const { go, page } = await withUnsavedNote()
  for (const other of [{ encounterUuid: 'e' }, { programUuid: 'p' }, { enrollment: 'n' }]) {
    const move = go(SUMMARY, other)
    await answer('Cancel')
    expect(await move).toBe(false)
  }
  expect([await go(DASHBOARD), await go(SUMMARY), (await note()).value, page.session.unsaved]).toEqual([
    true,
    true,
    'Rest',
    true,
  ])
})

it('stays on guard after a failed save from the dialog, and forgets where it was to go', async () => {
  const { device, go, page, saved } = await withUnsavedNote()
  device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, times: 1 })
  const failing = go(SEARCH)
  await answer(/^Save/)
  expect(await failing).toBe(false)
  const second = go(SEARCH)
  await answer('Cancel')
  await second
  await press('Save')
  await waitFor(() => expect(page.session.unsaved).toBe(false), SLOW)
  expect([saved(), page.navigation.current]).toEqual([['Consultation Note: Rest'], SUMMARY])
})

it('has given up the edits for good on the page of a visit', async () => {
  const { device, go, page, saved } = await withUnsavedNote()
  const move = go(VISIT, { visitUuid: device.server.hospital.visits.of(patient.uuid)[0]?.uuid })
  await answer(/^Don.t save/)
  expect(await move).toBe(true)
  await waitFor(() => expect(page.session.unsaved).toBe(false))
  await act(() => go(SUMMARY))
  expect([(await note()).value, saved()]).toEqual(['', []])
})

it('leads to the login whoever gives up her edits after the login has ended', async () => {
  const { device, errors, go, page } = await withUnsavedNote()
  onTestFinished(answerLoginRequests(page))
  const openPage = vi.spyOn(page.navigation, 'openPage').mockReturnValue()
  device.server.hospital.sessions.clear()
  await press('Save')
  await waitFor(() => expect(errors()).toContainEqual(expect.stringMatching(/^Your login has ended/)), SLOW)
  expect([openPage.mock.calls, window.onbeforeunload]).toEqual([[], expect.any(Function)])
  const move = go(SEARCH)
  await answer(/^Don.t save/)
  await move
  await waitFor(() => expect(openPage).toHaveBeenCalledWith('../home/index.html#/login'), SLOW)
  // Otherwise the browser would ask once more.
  expect(window.onbeforeunload).toBeNull()
})

it('gives the saved consultation a board when the move after the save fails', async () => {
  const { go, saved } = await withUnsavedNote()
  const old = await note()
  const move = go(DASHBOARD, { patientUuid: 'nobody' })
  await answer(/^Save/)
  expect(await move).toBe(false)
  await waitFor(() => expect(old.isConnected).toBe(false), SLOW)
  fireEvent.change(await note(), { target: { value: 'Walk' } })
  await press('Save')
  await waitFor(() => expect(saved()).toEqual(['Consultation Note: Walk']), SLOW)
})

it('asks before a logout or another day changes anything', async () => {
  const { page, saved } = await withUnsavedNote()
  const [reload, leave] = (['reloadPage', 'openPage'] as const).map(name =>
    vi.spyOn(page.navigation, name).mockReturnValue(),
  )
  const context = Object.assign(new PatientListHeaderController(page), { date: '2026-01-05' })
  const changing = context.windowReload()
  await answer('Cancel')
  await changing
  expect(page.session.retrospectiveDate).toBeNull()
  expect(reload).not.toHaveBeenCalled()
  act(() => page.clinicalController.toggleControlPanel())
  await press('Log out (doctor-OPD)')
  await answer(/^Save/)
  await waitFor(() => expect(leave).toHaveBeenCalledWith('../home/index.html#/login'), SLOW)
  expect([saved(), window.onbeforeunload]).toEqual([['Consultation Note: Rest'], null])
})

it('keeps the checks of a board when the next cannot be opened, and marks the tab that is open', async () => {
  const board = (url: string, order: number) => ({
    extensionPointId: 'org.zanvik.clinical.consultation.board',
    type: 'link',
    label: url,
    url,
    order,
  })
  const urls = ['consultation', 'diagnosis', 'orders', 'concept-set-group/diagnosis', 'concept-set-group/other']
  const { device, errors, go } = await withUnsavedNote({
    files: {
      'extension.json': Object.fromEntries(urls.map((url, order) => [url, board(url, order)])),
      'app.json': { id: 'zanvik.clinical', config: {} },
    },
  })
  const expectTab = (name: string) => screen.findByRole('button', { name, current: true }, SLOW)
  for (const name of ['concept-set-group/diagnosis', 'concept-set-group/other', 'diagnosis']) {
    await press(name)
    await expectTab(name)
  }
  const mend = device.server.faults.add({ request: '*/v1/concept', cut: true })
  expect(await go(`${DASHBOARD}.orders`)).toBe(false)
  mend()
  fireEvent.change(await screen.findByRole('combobox'), { target: { value: 'H' } })
  expect(await go(DASHBOARD)).toBe(false)
  expect(errors().at(-1)).toBe('Please correct what is marked in red.')
  expect([await go(SEARCH), window.onbeforeunload]).toEqual([true, null])
})

it('closes an open dialog before it asks', async () => {
  const { go } = await withUnsavedNote()
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  onTestFinished(() => void vi.unstubAllGlobals())
  await act(() => go(`${DASHBOARD}.orders`))
  await press('Haemoglobin')
  await press('Notes for Haemoglobin')
  await screen.findByRole('dialog', { name: /Haemoglobin/ }, SLOW)
  const move = go(SEARCH)
  await screen.findByRole('button', { name: /^Don.t save/ }, SLOW)
  expect(screen.getAllByRole('dialog')).toHaveLength(1)
  await answer('Cancel')
  expect(await move).toBe(false)
})

it('saves nothing by the second press of a double one on "Consultation"', async () => {
  const { draw, open, page } = await aClinicalPage()
  await open(dashboardOf(patient))
  draw()
  const pressAfter = async (name: string, pause: number, start = Date.now()) => {
    const button = await screen.findByRole('button', { name }, SLOW)
    await waitFor(() => expect(page.spinner.isWaiting).toBe(false), SLOW)
    pressAt(button, start + pause)
    return page.spinner.isWaiting
  }
  await pressAfter('Consultation', 0)
  expect([await pressAfter('Save', 300), await pressAfter('Save', 3000)]).toEqual([false, true])
  await waitFor(() => expect(page.spinner.isWaiting).toBe(false), SLOW)
})

it('keeps an unsaved note, and asks nothing, when an earlier finding is corrected on the dashboard', async () => {
  const { device, go, page } = await withUnsavedNote()
  await go(DASHBOARD)
  const [latest] = device.server.hospital.encounters.of(patient.uuid)
  const finding = latest?.observations?.find(({ groupMembers }) => groupMembers?.length)
  const observation = { encounterUuid: String(latest?.encounterUuid), uuid: finding?.uuid }
  const dialog = new EditObservationController(page, { observation, conceptSetName: '', conceptDisplayName: '' })
  await dialog.edit.run()
  const saving = dialog.save()
  await waitFor(() => expect([dialog.isSaved, page.router.globals.transition]).toEqual([true, null]), SLOW)
  expect(screen.queryByRole('dialog')).toBeNull()
  await saving
  await act(() => go(SUMMARY))
  expect((await note()).value).toBe('Rest')
})

it.each<[string, string, (page: ClinicalServices, inputs: ConsultationInputs) => Promise<unknown>]>([
  [
    'the deletion of a diagnosis',
    'GET *diagnosis/delete',
    (page, inputs) => {
      const { current: consultation } = inputs.consultationContext
      const [diagnosis] = consultation.pastDiagnoses
      return new DiagnosisController(page, { ...inputs, consultation }).deleteDiagnosis(diagnosis as Diagnosis)
    },
  ],
  [
    'the removal of a drug',
    'DELETE *',
    page => {
      const tab = { config: { drugOrderHistoryConfig: {} } } as TreatmentTab
      const history = new CustomDrugOrderHistoryController(page, tab, {} as SavedOrderActions)
      return history.remove({ uuid: 'order' } as DrugOrderViewModel)
    },
  ],
  [
    'an impression',
    'POST *zanvikencounter',
    page => Object.assign(new Impressions(page, patient.uuid, 'x-ray'), { text: 'Clear' }).saveImpression(),
  ],
])("keeps the doctor on the patient's page until %s is answered", async (_, request, save) => {
  const { device, errors, open, page } = await aClinicalPage()
  const inputs = (await open(dashboardOf(patient, '/consultation'))) as ConsultationInputs
  const goToNext = () =>
    open(dashboardOf(cases.treated)).then(
      () => 'gone',
      () => 'kept here',
    )
  let answer = () => {}
  const until = new Promise<void>(done => {
    answer = done
  })
  device.server.faults.add({ request, status: 500, until })
  const saving = save(page, inputs)
  expect(await goToNext()).toBe('kept here')
  answer()
  await saving
  expect(errors()).not.toEqual([])
  expect([await goToNext(), errors()]).toEqual(['gone', []])
})

it('lets nobody go before she has read what a save on the way out could not change', async () => {
  const { board, device, errors, header, page, save } = await aConsultation({ patient: cases.treated })
  const { actions, tab } = await board('/treatment', TreatmentController)
  const metformin = tab.saved.find(line => line.getDisplayName()?.startsWith('Metformin')) as DrugOrderViewModel
  await actions.discontinue(metformin)
  device.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
  await save()
  actions.setStopNotes(metformin, 'Rash')
  const goAway = () =>
    page.navigation.go(SEARCH, { configName: 'default' }).then(
      () => 'gone',
      () => 'kept here',
    )
  const move = goAway()
  await waitFor(() => expect(header().guard.answer).toBeDefined())
  header().saveAndContinue()
  expect([await move, errors()]).toEqual(['kept here', [expect.stringContaining('That stop stands')]])
  await waitFor(() =>
    expect([page.navigation.parameters.cachebuster, page.router.globals.transition]).toEqual([expect.anything(), null]),
  )
  expect(await goAway()).toBe('gone')
})
