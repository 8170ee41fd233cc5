/*
 * Drives the correction of saved observations against a simulated hospital server and compares
 * what the hospital holds before and after. Several cases open the Ulcer group of a patient's
 * latest encounter, change its width and save, with faults put into the server on the way. Others
 * work on a device that stores the encounter first and synchronises later, or run the controller
 * without a screen. The last two cases draw the table of forms, from which a form can be viewed or
 * corrected.
 */
import { fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { withoutVoided } from '../../../../sandbox/server/hospital/records/findings'
import { everyObservation } from '../../../../sandbox/server/hospital/records/recordSearch'
import { aClinicalPage, dashboardOf } from '../../../../tests/device/clinicalPage'
import type { EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { FormsTable } from '../forms/FormsTable'
import { aClinic, longTerm, textsOf, unshown } from '../frame/testControls'
import { isAbnormal } from '../observation/isAbnormal'
import { EditObservationDialog } from './EditObservation'
import { EditObservationController } from './editObservationController'

type Clinic = Awaited<ReturnType<typeof aClinic>>

/**
 * Asks the hospital at each call, so a call after a save works on what is stored by then.
 */
const latestOf = ({ server }: Pick<Clinic, 'server'>) =>
  server.hospital.encounters.of(longTerm.uuid)[0] as EncounterTransaction
const findings = (clinic: Pick<Clinic, 'server'>) =>
  everyObservation(withoutVoided(latestOf(clinic).observations ?? []))
/**
 * One string for each observation that isn't voided, such as `Ulcer Width 1.5`; a text value keeps
 * its quotes from `JSON.stringify`. Sorting makes two snapshots comparable, whatever the order in
 * which the observations are stored.
 */
const values = (clinic: Clinic) =>
  findings(clinic)
    .map(({ concept, value }) => `${concept.name} ${JSON.stringify(value)}`)
    .sort()
const save = () => userEvent.click(screen.getByRole('button', { name: 'CLINICAL_SAVE_TRANSLATION_KEY' }))

/**
 * Opens the dialog on the Ulcer group, or on another `uuid` if one is given. An empty `width`
 * leaves the field alone, which is needed where the form doesn't load and has no such field. The
 * returned mock tells whether the dialog has closed.
 */
async function editUlcer(
  clinic: Clinic,
  width: string,
  uuid = findings(clinic).find(({ concept }) => concept.name === 'Ulcer')?.uuid,
) {
  const onClose = vi.fn()
  const observation = { encounterUuid: latestOf(clinic).encounterUuid, uuid }
  await clinic.show(
    <EditObservationDialog
      observation={observation}
      conceptSetName="Ulcer"
      conceptDisplayName="Ulcer"
      onClose={onClose}
    />,
  )
  if (width) fireEvent.change(screen.getByLabelText(/Ulcer Width/), { target: { value: width } })
  return onClose
}

it('sends only the template that holds the edited group, and keeps the edits through a refusal', async () => {
  const clinic = await aClinic('online')
  const { page, server } = clinic
  const before = values(clinic)
  const onClose = await editUlcer(clinic, '999')
  // The form's own validation refuses 999, so no request may leave for the server.
  await save()
  expect(server.journal.sentTo('zanvikencounter')).toEqual([])

  fireEvent.change(screen.getByLabelText(/Ulcer Width/), { target: { value: '1.2' } })
  server.faults.add({ request: 'POST *zanvikencounter', status: 500, times: 1 })
  await save()
  await screen.findByText('CLINICAL_SAVE_FAILURE_MESSAGE_KEY')
  // The failed save has left the edit unsaved, so the close button must ask. The answer here is
  // no, and the dialog stays open with 1.2 in its field.
  const question = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await userEvent.click(screen.getByRole('button', { name: 'DIALOG_CLOSE_KEY' }))
  expect(question).toHaveBeenCalledWith('POP_UP_CLOSE_DIALOG_MESSAGE_KEY')
  expect(onClose).not.toHaveBeenCalled()

  await save()
  await waitFor(() => expect(page.navigation.go).toHaveBeenCalledWith('', {}, { reload: true }))
  // Closed once, and asked once, which was at the earlier attempt to close: after a successful
  // save the dialog goes without a question.
  expect([onClose.mock.calls.length, question.mock.calls.length]).toEqual([1, 1])
  expect(page.messagingService.messages.error).toEqual([])
  // The request names the one top-level template around the Ulcer group. `toMatchObject` compares
  // the length of an array too, so a second template or any order in the request would fail here.
  expect(server.journal.sentTo('zanvikencounter').at(-1)?.body).toMatchObject({
    observations: [{ concept: { name: 'Chronic Care Review' } }],
    orders: [],
  })
  expect(values(clinic)).toEqual(before.map(value => value.replace('Ulcer Width 1.5', 'Ulcer Width 1.2')))
})

it('says in its dialog that the login has ended, because the page behind it cannot be read', async () => {
  const clinic = await aClinic('online')
  await editUlcer(clinic, '1.2')
  // The sessions end after the form has been loaded, so it is the save that meets the refusal,
  // with an edit already entered.
  clinic.server.hospital.sessions.clear()
  await save()
  await screen.findByText('LOGIN_NEEDED_FOR_SAVE_KEY')
})

it('asks nobody to save first who has nothing to save, because the login had ended or nothing was changed', async () => {
  const clinic = await aClinic('online')
  // This fault hits the load of the encounter and not a save. The frame shows a failure, and as no
  // form was ever there, nothing may count as unsaved.
  clinic.server.faults.add({ request: 'GET *zanvikencounter/*', status: 401, times: 1 })
  await editUlcer(clinic, '')
  expect([unshown(), clinic.page.session.unsaved]).toEqual([['failed'], false])
  // The fault was good for one request, so this load succeeds. Opening a form and filling it with
  // saved values must not count as an edit; only the change below may.
  await editUlcer(clinic, '')
  expect(clinic.page.session.unsaved).toBe(false)
  fireEvent.change(screen.getByLabelText(/Ulcer Width/), { target: { value: '1.2' } })
  expect(clinic.page.session.unsaved).toBe(true)
})

it.each(['corrected', 'new'])('records a %s value once when the answer to its save was lost', async kind => {
  const clinic = await aClinic('online')
  const ulcer = everyObservation(latestOf(clinic).observations ?? []).find(({ concept }) => concept.name === 'Ulcer')
  const others = ulcer?.groupMembers?.filter(({ concept }) => concept.name !== 'Ulcer Width')
  // For the new value the width is taken out of the stored group beforehand, so the form opens
  // without one and the first save has to create it.
  if (kind === 'new') Object.assign(ulcer ?? {}, { groupMembers: others })
  const onClose = await editUlcer(clinic, '1.2')
  // The server stores 1.2, but its answer is cut off: the page takes the save for a failure while
  // the hospital already has the value.
  clinic.server.faults.add({ request: 'POST *zanvikencounter', cut: true, afterStoring: true, times: 1 })
  await save()
  await screen.findByText('CLINICAL_SAVE_FAILURE_MESSAGE_KEY')
  fireEvent.change(screen.getByLabelText(/Ulcer Width/), { target: { value: '1.3' } })
  await save()
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // The second save must replace the 1.2 that was stored unnoticed. If it added its value instead,
  // two widths would stand in this list.
  expect(values(clinic).filter(value => value.startsWith('Ulcer Width'))).toEqual(['Ulcer Width 1.3'])
})

it('takes no letter for a picture, and waits with its save for one that is still on its way', async () => {
  const clinic = await aClinic('online')
  const ulcer = everyObservation(latestOf(clinic).observations ?? []).find(({ concept }) => concept.name === 'Ulcer')
  // The stored picture goes first, so that a picture found at the end can only come from the
  // upload in this test.
  const groupMembers = ulcer?.groupMembers?.filter(({ concept }) => concept.name !== 'Ulcer Picture')
  Object.assign(ulcer ?? {}, { groupMembers })
  const onClose = await editUlcer(clinic, '1.2')
  // Holds back the answer to the upload until `goOn` is called. The first click on save falls into
  // that time, when `isBusy` is true, and must send nothing.
  const goOn = clinic.server.faults.hold('*visitDocument*')
  const chooser = screen.getByLabelText('OBS_UPLOAD_PICTURE_KEY')
  // `applyAccept: false` keeps user-event from filtering files by the input's `accept`, so the
  // text file gets as far as the form's own check.
  await userEvent.upload(chooser, new File(['letter'], 'letter.txt', { type: 'text/plain' }), { applyAccept: false })
  await screen.findByText('FORM_FILE_TYPE')
  expect(clinic.server.journal.sentTo('visitDocument')).toEqual([])
  await userEvent.upload(chooser, new File(['ulcer'], 'ulcer.png', { type: 'image/png' }))
  await save()
  expect(clinic.server.journal.sentTo('zanvikencounter')).toEqual([])
  goOn()
  // The button to delete the file shows that the picture has arrived. Only then can the second
  // save go through.
  await screen.findByRole('button', { name: 'OBS_DELETE_FILE_KEY' })
  await save()
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(values(clinic).join()).toMatch(/Ulcer Picture "[^"]+png"/)
})

it('edits the stored encounter on a device without a network, and offers no save for what is not there', async () => {
  const clinic = await aClinic('chrome-app')
  const { store } = clinic.device
  const before = values(clinic)
  // The hospital has put another set of questions in the place of this one.
  const [ulcer] = (await store.getConceptByName('Ulcer'))?.data.results ?? []
  if (ulcer) await store.insertConceptAndUpdateHierarchy({ results: [{ ...ulcer, uuid: 'next' }] })
  const backInReach = clinic.device.loseServer()
  // No observation has this uuid, so the controller's load yields undefined. That is shown as
  // empty and not as failed, and without a form there is no button to save.
  await editUlcer(clinic, '', 'gone')
  expect(unshown()).toEqual(['empty'])
  expect(screen.queryByRole('button', { name: 'CLINICAL_SAVE_TRANSLATION_KEY' })).toBeNull()
  const onClose = await editUlcer(clinic, '1.2')
  await save()
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // Up to here the correction is only in the device's own store. The hospital gets it through
  // `synchronise`, so the comparison has to wait for that.
  backInReach()
  await clinic.device.synchronise()
  expect(values(clinic)).toEqual(before.map(value => value.replace('Ulcer Width 1.5', 'Ulcer Width 1.2')))
})

it('edits one value on a screen of its own, with its unit and date, and opens it afresh after the save', async () => {
  const { device, draw, exceptions, open } = await aClinicalPage()
  const valuesOfPulse = () =>
    findings(device).flatMap(({ concept, value }) => (concept.name === 'Pulse' ? [Number(value)] : []))
  // The server gives a value and its abnormal mark as one observation, under the value's name.
  const pulse = findings(device).find(({ concept }) => concept.name === 'Pulse Data')
  await open(dashboardOf(longTerm, `/observation/${pulse?.uuid}`))
  draw()
  const field = await screen.findByLabelText(/^Pulse.*\/min/, {}, { timeout: 15_000 })
  // Comparing with the whole list also proves that the encounter holds exactly one pulse, here as
  // after the save.
  expect([Number((field as HTMLInputElement).value)]).toEqual(valuesOfPulse())
  screen.getByText(String(DateUtil.formatDateWithTime(latestOf(device).encounterDateTime as DateValue)))
  fireEvent.change(field, { target: { value: '84' } })
  await userEvent.click(screen.getByRole('button', { name: 'Save' }))
  // The reload takes the old field out of the document. Without waiting for that, the next query
  // could find the old field, which reads 84 as well, and the test would pass without any reload.
  await waitFor(() => expect(field.isConnected).toBe(false), { timeout: 15_000 })
  expect(await screen.findByLabelText(/^Pulse/, {}, { timeout: 15_000 })).toHaveProperty('value', '84')
  expect(valuesOfPulse()).toEqual([84])
  expect(exceptions).toEqual([])
})

it.each(['chrome-app', 'online'] as const)(
  'leaves a value of a data-defined form in its place, and judges its abnormal mark anew, on %s',
  async platform => {
    const { device, page } = await aClinic(platform)
    // Makes a record as a data-defined form leaves it: besides its concept it carries the path of
    // its field, such as `Growth.1/2-0`.
    const entry = (name: string, place: string, more: object): ObservationRecord => ({
      concept: { uuid: conceptUuid(name), name },
      ...{ formNamespace: 'Zanvik', formFieldPath: `Growth.1/${place}`, ...more },
    })
    // Two values of the same concept in one group: only their paths tell them apart, so a save
    // that dropped or swapped a path would show in the last comparison.
    const members = [entry('Weight', '2-0', { value: 60 }), entry('Weight', '2-1', { value: 61 })]
    const pulse = entry('Pulse', '3-0', { value: 170, interpretation: 'ABNORMAL' })
    const observations = [entry('Nutrition', '1-0', { groupMembers: members }), pulse]
    const { encounterUuid } = (await page.encounterService.create({ patientUuid: longTerm.uuid, observations })).data
    const standing = async () => {
      const { data } = await page.encounterService.findByEncounterUuid(encounterUuid)
      return everyObservation(withoutVoided((data as EncounterTransaction).observations ?? []))
    }
    // Number keys of an object become strings, hence the comparison with `String(each.value)`. The
    // first round makes 66 of 60, the second 80 of 170. Each looks up its uuid in the encounter as
    // the round before has left it.
    for (const [old, value] of Object.entries({ 60: 66, 170: 80 })) {
      const uuid = (await standing()).find(each => String(each.value) === old)?.uuid
      const inputs = { observation: { encounterUuid, uuid }, conceptSetName: '', conceptDisplayName: '' }
      // The controller works here without a screen: `run` loads, and the value is set directly on
      // the form's root observation. `start` isn't called, so `isEdited` stays false, but `save`
      // doesn't ask for it.
      const controller = new EditObservationController(page, inputs as EditObservationController['inputs'])
      await controller.edit.run()
      Object.assign(controller.edit.value?.form.rootObservation ?? {}, { value })
      await controller.save()
    }
    if (platform !== 'online') await device.synchronise()
    const shown = (await standing()).map(each => [each.formFieldPath, each.value ?? null, isAbnormal(each)])
    // The group has no value of its own, hence null. The weight of 61 was never edited and must
    // stand as before, beside its corrected neighbour. The pulse came in as abnormal at 170, and
    // at 80 the mark must be gone.
    expect(shown.sort()).toEqual([
      ['Growth.1/1-0', null, false],
      ['Growth.1/2-0', 66, false],
      ['Growth.1/2-1', 61, false],
      ['Growth.1/3-0', 80, false],
    ])
  },
)

it('lists the latest filling of each form on the dashboard, and every filling in its dialog', async () => {
  const { settled, show } = await aClinic('online')
  await show(
    <FormsTable
      patient={longTerm}
      section={{ title: 'Forms', dashboardConfig: { maximumNoOfVisits: 3 } }}
      isOnDashboard
    />,
  )
  // Vitals stands here once, though it was filled in several times; the dialog opened below lists
  // it three times.
  expect(textsOf('tbody th').sort()).toEqual(['Chronic Care Review', 'Nutrition', 'Vitals'])
  fireEvent.click(screen.getByRole('button', { name: 'Forms' }))
  await settled()
  expect(textsOf('dialog tbody th').filter(name => name === 'Vitals')).toHaveLength(3)
  // The last Vitals row in the document, which belongs to the dialog that was opened after the
  // dashboard's table.
  const [third] = screen.getAllByRole('row', { name: /Vitals/ }).slice(-1)
  fireEvent.click(within(third as HTMLElement).getAllByRole('button')[0] as HTMLElement)
  await settled()
  // The title of the newest dialog must carry the first cell of the clicked row, which proves that
  // this filling was opened and not the latest one.
  expect(textsOf('dialog').at(-1)).toContain(`Vitals · ${textsOf('td', third)[0]}`)
})

it('offers on a device to correct a form, and not to view it, for which only the server has the data', async () => {
  const { show } = await aClinic('android')
  await show(<FormsTable patient={longTerm} section={{ title: 'Forms' }} isOnDashboard />)
  const offered = within(screen.getByRole('row', { name: /Vitals/ })).getAllByRole('button')
  // The whole list of titles is compared, so a second button in the row would fail the test.
  expect(offered.map(({ title }) => title)).toEqual(['EDIT_FORM_KEY'])
})
