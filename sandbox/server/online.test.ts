// @vitest-environment node
import { beforeEach, expect, it } from 'vitest'
import { anObservation, people } from '../../app/common/records/testRecords'
import { newAccounts } from './hospital/accounts'
import { conceptUuid } from './hospital/dictionary'
import { locationNamed } from './hospital/locations'
import { drugs } from './hospital/ordering/pharmacy'
import { createServer, type SandboxServer } from './index'

const V1 = '/openmrs/ws/rest/v1'
const core = `${V1}/zanvikcore`
const patientUuid = people.meera.uuid
const doctor = newAccounts().find(({ username }) => username === 'doctor')
let server: SandboxServer
let headers: Record<string, string>

// Each test gets a server of its own, so nothing that one test stores can reach the next. Signing
// in directly keeps the login out of the journal.
beforeEach(() => {
  server = createServer({ patients: 60 })
  headers = { Cookie: server.signIn('doctor') }
})

// biome-ignore lint/suspicious/noExplicitAny: answers are read as a client reads them
async function ask(path: string, body?: unknown, method = body ? 'POST' : 'GET'): Promise<any> {
  // A body makes the request a POST unless a method is given. Even an empty object counts as one,
  // which is how visits are ended below.
  const answer = await server.app.request(path, { headers, method, body: body ? JSON.stringify(body) : undefined })
  const text = await answer.text()
  // An empty answer has no JSON to parse, so its status is told instead.
  return text ? JSON.parse(text) : { status: answer.status }
}

/** A consultation without an identifier, as the online client sends it. */
const consult = (changes: Record<string, unknown>) =>
  ask(`${core}/zanvikencounter`, {
    patientUuid,
    locationUuid: locationNamed('OPD')?.uuid,
    providers: [],
    observations: [],
    ...changes,
  })

// The consultation names no providers, yet the search by the doctor's identifier finds it: the
// encounter belongs to whoever is logged in.
it('finds the encounter that a provider has in hand, and none for another', async () => {
  const search = (providerUuid?: string) =>
    ask(`${core}/zanvikencounter/find`, { patientUuid, providerUuids: [providerUuid] })
  expect(await search(doctor?.providerUuid)).toMatchObject({ encounterUuid: null })
  const { encounterUuid } = await consult({ observations: [anObservation('Pulse', 70)] })
  expect(await search(doctor?.providerUuid)).toMatchObject({ encounterUuid, observations: [{ value: 70 }] })
  expect(await search('somebody else')).toMatchObject({ encounterUuid: null })
})

it('answers observations by name, visit and scope, and as a flow sheet', async () => {
  // The voided note lies beside the pulse in each group, so that every query below also shows that
  // voided observations are left out.
  const vitals = (pulse: number) => ({
    ...anObservation('Vitals', null, { concept: { uuid: conceptUuid('Vitals') } }),
    groupMembers: [anObservation('Pulse', pulse), anObservation('Note', 'x', { voided: true })],
  })
  const { visitUuid } = await consult({ encounterDateTime: '2026-12-01T10:00:00.000Z', observations: [vitals(60)] })
  // Ending the first visit puts the second consultation into a new one. Without this step,
  // numberOfVisits=1 could not tell the two pulses apart.
  await ask(`${core}/visit/endVisit?visitUuid=${visitUuid}`, {})
  await consult({ observations: [vitals(90)] })
  const values = async (query: string) =>
    (await ask(`${core}/observations?patientUuid=${patientUuid}&${query}`)).map(
      ({ value }: { value: unknown }) => value,
    )
  // The newest comes first, so the pulse of 90 stands before the earlier 60, and neither voided
  // note appears.
  expect(await values('concept=Pulse&concept=Note')).toEqual([90, 60])
  expect(await values('concept=Pulse&scope=latest')).toEqual([90])
  expect(await values('concept=Pulse&scope=initial')).toEqual([60])
  expect(await values('concept=Pulse&numberOfVisits=1')).toEqual([90])

  const sheet = await ask(`${core}/observations/flowSheet?patientUuid=${patientUuid}&conceptSet=Vitals`)
  // The header list must match in length too, so a column for the voided note would fail here.
  expect(sheet).toMatchObject({
    headers: [{ name: 'Pulse' }],
    rows: [{ columns: { Pulse: [{ value: 90 }] } }, { columns: { Pulse: [{ value: 60 }] } }],
  })
})

it('lists diagnoses, prescriptions and dispositions until they are taken back', async () => {
  const anaemia = { codedAnswer: { uuid: conceptUuid('Anaemia') }, order: 'PRIMARY', certainty: 'CONFIRMED' }
  const iron = {
    drug: { uuid: drugs.find(({ name }) => name.startsWith('Iron'))?.uuid },
    duration: 30,
    durationUnits: 'Day(s)',
  }
  const disposition = {
    code: 'ADMIT',
    conceptName: 'Admit Patient',
    additionalObs: [anObservation('Disposition Note', 'Ward 7')],
  }
  // The saved answer is kept because the steps that take things back need the identifiers the
  // server gave to the diagnosis and the order.
  const saved = await consult({ zanvikDiagnoses: [anaemia], drugOrders: [iron], disposition })
  const diagnoses = () => ask(`${core}/diagnosis/search?patientUuid=${patientUuid}`)
  const active = () => ask(`${core}/drugOrders/active?patientUuid=${patientUuid}`)
  expect(await diagnoses()).toMatchObject([{ codedAnswer: { name: 'Anaemia' } }])
  expect(await active()).toMatchObject([{ drug: { form: 'Tablet' }, visit: { startDateTime: expect.any(String) } }])

  const dispositions = () => ask(`${core}/disposition/patient?patientUuid=${patientUuid}&numberOfVisits=1`)
  expect(await dispositions()).toMatchObject([
    { code: 'ADMIT', additionalObs: [{ value: 'Ward 7' }], creatorName: doctor?.name },
  ])

  // Sends the saved encounter again with its disposition voided. The order list is emptied, so
  // that the prescription is not sent a second time; it is taken back by its own request below.
  await ask(`${core}/zanvikencounter`, {
    ...saved,
    drugOrders: [],
    disposition: { ...saved.disposition, voided: true },
  })
  await ask(`${core}/diagnosis/delete?obsUuid=${saved.zanvikDiagnoses[0].existingObs}`)
  await ask(`${V1}/order/${saved.drugOrders[0].uuid}`, undefined, 'DELETE')
  // Each of the three was taken back in a different way: the diagnosis by its observation, the
  // order by DELETE, the disposition by voiding.
  expect([await diagnoses(), await active(), await dispositions()]).toEqual([[], [], []])
})

it('opens and ends visits', async () => {
  const visit = await ask(`${V1}/visit`, {
    patient: patientUuid,
    visitType: 'OPD',
    location: locationNamed('OPD')?.uuid,
  })
  const inside = async () =>
    (await ask(`${core}/sql?q=emrapi.sqlSearch.activePatients`)).map(({ uuid }: { uuid: string }) => uuid)
  // The exact list also shows that none of the 60 patients has an active visit before this one is
  // opened.
  expect(await inside()).toEqual([patientUuid])
  // The discharge is stored while the visit is still open. The summary then tells it, and has null
  // for the admission, since none was recorded.
  await ask(`${core}/zanvikencounter`, { patientUuid, visitUuid: visit.uuid, encounterType: 'DISCHARGE' })
  await ask(`${core}/visit/endVisit?visitUuid=${visit.uuid}`, {})
  expect(await inside()).toEqual([])
  expect(await ask(`${core}/visit/summary?visitUuid=${visit.uuid}`)).toMatchObject({
    dischargeDetails: { uuid: expect.any(String) },
    admissionDetails: null,
  })
})

it('finds patients by parts of their names and by their numbers', async () => {
  const search = async (query: string) => (await ask(`${core}/search/patient?${query}`)).pageOfResults
  // Both parts of the query have to fit the same patient, in any case of letters, and just one
  // does.
  expect(await search('q=mee kun')).toMatchObject([
    { uuid: patientUuid, identifier: 'ZAN201344', addressFieldValue: { cityVillage: 'Bhadaure' } },
  ])
  // The further identifiers come as JSON in a text, not as an object, so the expected value is a
  // string.
  expect(await search('identifier=ZAN200900')).toMatchObject([
    { uuid: people.meena.uuid, extraIdentifiers: '{"National ID":"44-1207"}' },
  ])
  // An empty query finds all 60 patients, a page of 50 at a time: the first answer holds 50, and
  // the one from index 50 the remaining 10.
  expect([(await search('q=')).length, (await search('q=&startIndex=50')).length]).toEqual([50, 10])
})

it('keeps documents and passwords, and no password in its journal', async () => {
  // The content has the shape of a data URL, with its base64 part after the comma; what precedes
  // the comma is left empty here.
  const { url } = await ask(`${core}/visitDocument/uploadDocument`, {
    content: `,${btoa('picture')}`,
    format: 'png',
    patientUuid,
  })
  // Asked for directly, since the answer is no JSON and would fail to parse in the helper. No
  // cookie goes with it.
  expect(await (await server.app.request(`/document_images/${url}`)).text()).toBe('picture')

  expect(await ask(`${V1}/password`, { oldPassword: 'Doctor123', newPassword: 'Doctor456' })).toEqual({ status: 200 })
  // The journal is handed the text of every body that is not a GET's, so the new password has to
  // be kept out when the entry is made. Searching the whole journal as text finds it wherever it
  // might stand.
  expect(JSON.stringify(server.journal.requests)).not.toContain('Doctor456')
})
