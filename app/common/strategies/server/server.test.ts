import { asValue } from 'awilix'
import { beforeEach, describe, expect, it } from 'vitest'
import { testDevice } from '../../../../sandbox/server/testDevice'
import type { EncounterDraft } from '../../records/encounter'
import { anObservation, people } from '../../records/testRecords'
import type { DomainServices } from '../domainServices'
import type { SharedServices } from '../shared'
import { serverStrategies } from '.'

const patientUuid = people.meena.uuid
const clinicalAppConfigService = { getAllConceptsConfig: () => ({}) }

let device: ReturnType<typeof testDevice>
let services: DomainServices & SharedServices & ReturnType<typeof device.openPage>
beforeEach(async () => {
  device = testDevice(serverStrategies, { clinicalAppConfigService: asValue(clinicalAppConfigService), diagnosisStatus: asValue('RULED OUT') })
  services = (await device.logIn('doctor', 'Doctor123')) as typeof services
  device.server.journal.clear()
})

const draft = (changes: object = {}): EncounterDraft => ({ patientUuid, observations: [], ...changes })

describe('requests of the online client', () => {
  type Call = (all: typeof services) => unknown
  const core = '/zanvikcore'
  it.each<[string, Call, string, object]>([
    ['an encounter with everything', s => s.encounterService.findByEncounterUuid('e/1'), `GET ${core}/zanvikencounter/e%2F1`, { includeAll: ['true'] }],
    ['the end of an encounter', s => s.encounterService.delete('e1', 'wrong patient'), `DELETE ${core}/zanvikencounter/e1`, { reason: ['wrong patient'] }],
    [
      'a day of a visit',
      s => s.encounterService.search('v1', '2026-12-25'),
      'GET /emrapi/encounter',
      { visitUuid: ['v1'], encounterDate: ['2026-12-25'], includeAll: ['false'] },
    ],
    ['the end of a visit', s => s.visitService.endVisit('v1'), `POST ${core}/visit/endVisit`, { visitUuid: ['v1'] }],
    [
      'observations of a visit',
      s => s.observationsService.fetch('p1', ['Pulse', 'Height'], 'latest', 2, 'v1', ['Note'], false),
      `GET ${core}/observations`,
      { concept: ['Pulse', 'Height'], obsIgnoreList: ['Note'], filterObsWithOrders: ['false'], visitUuid: ['v1'], scope: ['latest'] },
    ],
    [
      'observations of a patient',
      s => s.observationsService.fetch('p1', ['Pulse'], null, 2),
      `GET ${core}/observations`,
      { concept: ['Pulse'], patientUuid: ['p1'], numberOfVisits: ['2'] },
    ],
    [
      'a flow sheet',
      s => s.observationsService.getObsInFlowSheet('p1', 'Vitals', null, null, ['Pulse'], 1, null, null, null, new Date(2026, 0, 5)),
      `GET ${core}/observations/flowSheet`,
      { patientUuid: ['p1'], conceptSet: ['Vitals'], conceptNames: ['Pulse'], numberOfVisits: ['1'], startDate: ['2026-01-05T00:00:00.000'] },
    ],
    ['diagnoses by name', s => s.diagnosisService.getAllFor('fev'), 'GET /emrapi/concept', { term: ['fev'], limit: ['20'] }],
    [
      'active orders outside a program',
      s => s.treatmentService.getActiveDrugOrders('p1', new Date(), new Date()),
      `GET ${core}/drugOrders/active`,
      { patientUuid: ['p1'] },
    ],
    [
      'inactive orders',
      s => s.treatmentService.getAllDrugOrdersFor('p1', null, null, false),
      `GET ${core}/drugOrders/drugOrderDetails`,
      { patientUuid: ['p1'], isActive: ['false'] },
    ],
    ['patients', s => s.patientService.search('meera'), `GET ${core}/search/patient`, { q: ['meera'], startIndex: ['0'], loginLocationUuid: ['ward-7'] }],
    [
      'the bed of a visit',
      s => s.bedService.getAssignedBedForPatient('p1', 'v1'),
      'GET /beds',
      { patientUuid: ['p1'], v: ['full'], visitUuid: ['v1'], s: ['bedDetailsFromVisit'] },
    ],
  ])('ask for %s', async (_, call, address, query) => {
    await Promise.resolve(call(services)).catch(() => undefined)
    const [request] = device.server.journal.requests
    expect(`${request?.method} ${request?.path.replace(/^\/openmrs\/ws\/rest(\/v1)?/, '')}`).toBe(address)
    expect(request?.query).toEqual(query)
  })
})

it('saves and reads an encounter, its diagnoses and its prescriptions', async () => {
  const observation = anObservation('Pulse', 72, { concept: { uuid: 'c1', name: 'Pulse', dataType: 'Numeric', answers: [] } })
  const { data } = await services.encounterService.create(
    draft({ observations: [observation], zanvikDiagnoses: [{ freeTextAnswer: 'Tired' }], drugOrders: [{ drugNonCoded: 'Tea' }] }),
  )
  const [sent] = device.server.journal.sentTo('zanvikencounter')
  expect(sent?.body).toMatchObject({
    providers: [{ uuid: services.session.currentProvider?.uuid }].filter(({ uuid }) => uuid),
    observations: [{ concept: { uuid: 'c1', name: 'Pulse', dataType: 'Numeric' }, groupMembers: [] }],
  })
  expect(sent?.body).not.toHaveProperty('observations.0.concept.answers')
  const consultation = await services.diagnosisService.populateDiagnosisInformation(patientUuid, { encounterUuid: data.encounterUuid })
  expect(consultation.savedDiagnosesFromCurrentEncounter.map(each => each.getDisplayName())).toEqual(['Tired'])
  const orders = (await services.treatmentService.getPrescribedAndActiveDrugOrders(patientUuid, 5)).data.visitDrugOrders
  expect(orders?.find(({ encounterUuid }) => encounterUuid === data.encounterUuid)?.drugNonCoded).toBe('Tea')
})

it('knows which type an encounter has, by location or by default', async () => {
  const { configurations } = services as unknown as { configurations: { load(names: string[]): Promise<void> } }
  await configurations.load(['defaultEncounterType'])
  expect(await services.encounterService.getEncounterType(null, 'nowhere')).toMatchObject({ name: 'Consultation' })
})

it('asks for a configuration, a location or a concept once', async () => {
  const all = ['genderMap', 'defaultEncounterType', 'allTestsAndPanelsConcept', 'loginLocationToEncounterTypeMapping']
  const [found] = await Promise.all([services.configurationService.getConfigurations(all), services.configurationService.getConfigurations(['genderMap'])])
  expect(found).toMatchObject({
    genderMap: { F: expect.any(String) },
    defaultEncounterType: 'Consultation',
    allTestsAndPanelsConcept: { results: [expect.anything()] },
  })
  for (let call = 0; call < 2; call++) {
    await services.locationService.getAllByTag('Login Location')
    await services.dispositionService.getDispositionActions()
  }
  expect(device.server.journal.requests).toHaveLength(5)
})

it('tells of a configuration that could not be had, and keeps the others', async () => {
  device.server.faults.add({ request: 'GET *config/patient', status: 500 })
  await expect(services.configurationService.getConfigurations(['genderMap', 'patientConfig'])).rejects.toMatchObject({ status: 500 })
  expect(await services.configurationService.getConfigurations(['genderMap'])).toHaveProperty('genderMap')
})

it('uploads documents with their format', async () => {
  const upload = async (...[file, name, type]: string[]) => {
    await services.visitDocumentService.saveFile(String(file), patientUuid, undefined, name, type)
    return device.server.journal.sentTo('uploadDocument').at(-1)?.body
  }
  expect(await upload('data:image/png;base64,iVBOR')).toMatchObject({ content: ',iVBOR', format: 'png', fileType: 'file' })
  expect(await upload('data:video/x;base64,AA', 'clip.final.mp4', 'video')).toMatchObject({ format: 'mp4', fileType: 'video' })
})

it('keeps the day of back-dated entry for the pages to come, until today is chosen', () => {
  const yesterday = new Date(Date.now() - 24 * 60 * 60 * 1000)
  services.retrospectiveEntryService.resetRetrospectiveEntry(yesterday)
  const next = device.openPage() as typeof services
  next.retrospectiveEntryService.initializeRetrospectiveEntry()
  expect(next.retrospectiveEntryService.getRetrospectiveEntry()?.encounterDate).toEqual(
    new Date(yesterday.getFullYear(), yesterday.getMonth(), yesterday.getDate()),
  )
  next.retrospectiveEntryService.resetRetrospectiveEntry(new Date())
  expect(next.retrospectiveEntryService.getRetrospectiveEntry()).toBeUndefined()
  const last = device.openPage() as typeof services
  last.retrospectiveEntryService.initializeRetrospectiveEntry()
  expect(last.retrospectiveEntryService.getRetrospectiveDate()).toBeNull()
})
