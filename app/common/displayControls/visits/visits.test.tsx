import { fireEvent, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { anObservation } from '../../records/testRecords'
import { ZkDocuments } from '../documents/ZkDocuments'
import { aClinic, inpatient, longTerm, textsOf, unshown } from '../frame/testControls'
import { AdmissionDetails } from './AdmissionDetails'
import { Disposition } from './Disposition'
import { VisitsTable } from './VisitsTable'

it('lists the latest visits and says how many there are or that one is missing, stars the open one, and leads there', async () => {
  const { page, server, show } = await aClinic('android')
  const { text } = await show(<VisitsTable patientUuid={longTerm.uuid} />)
  expect(text).toMatch(/LATEST_VISITS_KEY$/)
  expect(textsOf('tr')).toEqual(Array(4).fill(expect.stringMatching(/^\d\d \w+ \d\d - \d\d \w+ \d\d OPD$/)))
  expect((await show(<VisitsTable patientUuid={inpatient.uuid} />)).text).toMatch(/^VISITS_KEY \d\d \w+ \d\d ★ IPD$/)
  fireEvent.click(screen.getByRole('button'))
  expect(page.navigation.go).toHaveBeenCalledWith('patient.dashboard.visit', {
    visitUuid: server.hospital.visits.of(inpatient.uuid)[0]?.uuid,
  })
  const seen = async (patientUuid: string) => (await show(<VisitsTable patientUuid={patientUuid} />)).text
  expect(await seen('newcomer')).toBe('VISITS_KEY NO_VISITS_KEY')
  // Only the server opens today's visit.
  for (const patientUuid of [longTerm.uuid, 'newcomer'])
    await page.encounterService.create({ patientUuid, observations: [anObservation('Pulse', 71)] })
  expect(await seen(longTerm.uuid)).toMatch(/UNSENT_IS_MISSING_KEY$/)
  expect(await seen('newcomer')).toBe('VISITS_KEY UNSENT_IS_MISSING_KEY')
})

it('asks for the bed once, when patient and visit have both come, and does without it', async () => {
  const { asked, device, server, show } = await aClinic('online')
  const admissionDetails = { date: '2026-03-01T09:30', provider: 'Dr Rai', notes: 'By jeep' }
  const visitSummary = { uuid: server.hospital.visits.of(inpatient.uuid)[0]?.uuid, admissionDetails }
  const { redraw } = await show(<AdmissionDetails visitSummary={visitSummary} />)
  const whole = () => <AdmissionDetails visitSummary={{ ...visitSummary }} patientUuid={inpatient.uuid} />
  redraw(whole())
  redraw(whole())
  await screen.findByText('G-12')
  expect(asked('/beds')).toHaveLength(1)
  device.loseServer()
  expect((await show(whole())).text).toBe('Admission Date 01 Mar 26 By jeep Dr Rai 9:30 am')
})

it('shows dispositions with their notes, and asks for none without a visit or a number of visits', async () => {
  const { server, show } = await aClinic('online')
  const visitUuids = server.hospital.visits.of(inpatient.uuid).map(({ uuid }) => uuid)
  expect((await show(<Disposition visitUuid={visitUuids} />)).text).toMatch(/^Admit Patient .* Needs oxygen\./)
  expect((await show(<Disposition patientUuid={inpatient.uuid} params={{ title: 'Next' }} />)).text).toBe('Next')
})

it("counts documents by kind, and stars those of the open visit except on a visit's own page", async () => {
  const { server, show } = await aClinic('online')
  const documents = async (visitUuids?: string[]) =>
    (await show(<ZkDocuments patient={inpatient} config={{ visitUuids }} encounterType="RADIOLOGY" />)).text
  expect(await documents()).toBe('X-Ray Chest ★ (2)')
  expect(await documents(server.hospital.visits.of(inpatient.uuid).map(({ uuid }) => uuid))).toBe('X-Ray Chest (2)')
  expect(await documents(['another'])).toBe('NO_DOCUMENTS_MESSAGE')
})

it.each([
  ['online', 'RADIOLGY', ['failed'], [expect.stringContaining('no encounter type "RADIOLGY"')]],
  ['chrome-app', 'RADIOLOGY', ['notOnDevice'], []],
] as const)('never says that there are no documents where they were not looked up: %s, %s', async (...given) => {
  const [platform, encounterType, states, told] = given
  const { page, show } = await aClinic(platform)
  await show(<ZkDocuments patient={inpatient} encounterType={encounterType} />)
  expect(unshown()).toEqual(states)
  expect(page.messagingService.messages.error.map(({ value }) => value)).toEqual(told)
})
