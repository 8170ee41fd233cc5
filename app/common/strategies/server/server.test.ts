import { asValue } from 'awilix'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { locationNamed } from '../../../../sandbox/server/hospital/locations'
import { uuidOf } from '../../../../sandbox/server/hospital/seed'
import { aDevice, type DevicePage, type TestDevice } from '../../../../tests/device/testDevice'
import type { EncounterTransaction, ObservationRecord } from '../../records/encounter'
import { aPatient, people } from '../../records/testRecords'
import { referenceKeys } from '../device/configurationService'

/** Somebody without a past in the hospital. */
const asha = aPatient({ nationalId: '44-9' })
const patientUuid = asha.uuid
const onDuty = uuidOf('provider', 'doctor')
const OPD = String(locationNamed('OPD')?.uuid)
const clinicalAppConfigService = { getAllConceptsConfig: () => ({}) }

let device: TestDevice
let services: DevicePage
beforeEach(async () => {
  device = await aDevice({
    platform: 'online',
    services: [{ clinicalAppConfigService: asValue(clinicalAppConfigService) }],
  })
  services = await device.logIn('doctor')
  services.session.currentProvider = { uuid: onDuty, name: 'Prakash Dhami' }
  device.server.hospital.register({ patient: asha })
  device.server.journal.clear()
})

const entered = (name: string, value: unknown, groupMembers?: ObservationRecord[]) => ({
  concept: { uuid: conceptUuid(name), name, dataType: 'Numeric', units: 'of no interest to the server' },
  value,
  groupMembers,
})
const vitals = (pulse: number) => entered('Second Vitals', null, [entered('Pulse', pulse)])

it.each([401, 404])('a report of an exception that the server answers with %i troubles nobody', async status => {
  const { http, loggingService, messagingService, pageEvents } = services
  const loginRequired = vi.fn()
  pageEvents.on('event:auth-loginRequired', loginRequired)
  device.server.faults.add({ request: 'POST /log', status })
  const post = vi.spyOn(http, 'post')
  await loggingService.log({} as Parameters<typeof loggingService.log>[0])
  await expect(post.mock.results[0]?.value).rejects.toMatchObject({ status })
  expect([messagingService.messages.error, loginRequired.mock.calls]).toEqual([[], []])
})

describe('after a consultation, the online client', () => {
  let saved: EncounterTransaction
  let encounterUuid: string
  let visitUuid: string

  beforeEach(async () => {
    const recorded = {
      observations: [vitals(72)],
      zanvikDiagnoses: [{ freeTextAnswer: 'Tired', diagnosisStatusConcept: { name: 'Ruled Out Diagnosis' } }],
      drugOrders: [{ drugNonCoded: 'Tea' }],
      disposition: { code: 'ADMIT' },
    }
    saved = (await services.encounterService.create({ patientUuid, locationUuid: OPD, ...recorded })).data
    encounterUuid = saved.encounterUuid
    visitUuid = String(saved.visitUuid)
  })

  /** The address and the query of the latest request; a parameter that stands once as its text. */
  function lastRequest() {
    const request = device.server.journal.requests.at(-1)
    const query = Object.entries(request?.query ?? {}).map(([name, values]) => [
      name,
      values.length > 1 ? values : values[0],
    ])
    return [
      `${request?.method} ${request?.path.replace(/^\/openmrs\/ws\/rest(\/v1)?(\/zanvikcore)?/, '')}`,
      Object.fromEntries(query),
    ]
  }

  async function expectOf(call: Promise<unknown>, answer: unknown, address: string, query: object = {}) {
    expect({ answer: await call }).toMatchObject({ answer })
    expect(lastRequest()).toEqual([address, query])
  }

  const among = (entry: object) => expect.arrayContaining([expect.objectContaining(entry)])
  const anyText = expect.any(String)

  it('has sent the provider by identifier, and of each concept what the server reads', () => {
    const pulse = {
      uuid: anyText,
      concept: { uuid: conceptUuid('Pulse'), name: 'Pulse', dataType: 'Numeric' },
      value: 72,
      groupMembers: [],
    }
    const [sent] = device.server.journal.sentTo('zanvikencounter')
    expect(sent?.body).toHaveProperty('providers', [{ uuid: onDuty }])
    expect(sent?.body).toHaveProperty('observations.0.groupMembers', [pulse])
  })

  it('finds encounters', async () => {
    const { configurations, encounterService: encounters } = services
    const encounterType = String(saved.encounterTypeUuid)
    await expectOf(
      encounters.find({ patientUuid, providerUuids: [onDuty] }),
      { data: { encounterUuid } },
      'POST /zanvikencounter/find',
    )
    await expectOf(
      encounters.findByEncounterUuid(encounterUuid),
      { data: saved },
      `GET /zanvikencounter/${encounterUuid}`,
      { includeAll: 'true' },
    )
    const provider = { uuid: onDuty, person: { preferredName: { display: 'Prakash Dhami' } } }
    const ofType = { patient: patientUuid, encounterType, v: anyText }
    await expectOf(
      encounters.getEncountersForEncounterType(patientUuid, encounterType),
      { data: { results: among({ uuid: encounterUuid, provider }) } },
      'GET /encounter',
      ofType,
    )
    await configurations.load(['encounterConfig'])
    const papers = {
      patient: patientUuid,
      encounterType: configurations.encounterConfig().encounterTypes?.['Patient Document'],
      v: 'custom:(uuid,obs:(uuid))',
    }
    await expectOf(encounters.getDigitized(patientUuid), { data: { results: [] } }, 'GET /encounter', papers)
    await expect(encounters.findByEncounterUuid('../patient')).rejects.toMatchObject({
      status: 404,
      url: expect.stringContaining('/..%2Fpatient'),
    })
  })

  it('searches, discharges and deletes encounters', async () => {
    const { encounterService: encounters } = services
    const day = String(saved.encounterDateTime).slice(0, 10)
    await expectOf(encounters.search(visitUuid), { data: among({ encounterUuid }) }, 'POST /zanvikencounter/find')
    const ofDay = { visitUuid, encounterDate: day, includeAll: 'false' }
    await expectOf(
      encounters.search(visitUuid, day),
      { data: among({ encounterUuid }) },
      'GET /emrapi/encounter',
      ofDay,
    )
    await expectOf(
      encounters.discharge({ patientUuid, encounterType: 'DISCHARGE' }),
      { data: { encounterType: 'DISCHARGE', providers: [expect.objectContaining({ uuid: onDuty })] } },
      'POST /discharge',
    )
    const reason = { reason: 'wrong patient' }
    await expectOf(
      encounters.delete(encounterUuid, reason.reason),
      { status: 204 },
      `DELETE /zanvikencounter/${encounterUuid}`,
      reason,
    )
  })

  it('cancels a disposition also when an earlier try has cancelled it, whose answer was lost', async () => {
    const disposition = { ...saved.disposition, existingObs: undefined, voided: true }
    for (let tries = 0; tries < 2; tries++)
      await services.encounterService.create({ encounterUuid, patientUuid, disposition })
    expect(device.server.hospital.encounters.find(encounterUuid)?.disposition).toMatchObject({ voided: true })
  })

  it('knows the type of an encounter by location, and else the default', async () => {
    const { configurations, encounterService: encounters } = services
    await configurations.load(['defaultEncounterType'])
    const ofLocation = { entityUuid: OPD, mappingType: 'location_encountertype', s: 'byEntityAndMappingType' }
    await expectOf(encounters.getEncounterType(null, OPD), { name: 'Consultation' }, 'GET /entitymapping', ofLocation)
    await expectOf(
      encounters.getEncounterType('program', OPD),
      { name: 'Consultation' },
      'GET /encountertype/Consultation',
    )
    expect(device.server.journal.requests.at(-2)?.query).toMatchObject({
      entityUuid: ['program'],
      mappingType: ['program_encountertype'],
    })
  })

  it('reads, changes, ends and opens visits', async () => {
    const { visitService: visits } = services
    const ended = { data: { stopDatetime: anyText } }
    await expectOf(visits.getVisit(visitUuid), { data: { uuid: visitUuid } }, `GET /visit/${visitUuid}`, {
      v: expect.stringContaining('custom:(uuid,visitId'),
    })
    await expectOf(visits.getVisitSummary(visitUuid), { data: { admissionDetails: null } }, 'GET /visit/summary', {
      visitUuid,
    })
    const open = { patient: patientUuid, includeInactive: false }
    await expectOf(visits.search(open), { data: { results: [{ uuid: visitUuid }] } }, 'GET /visit', {
      ...open,
      includeInactive: 'false',
    })
    const attributes = { indication: 'Fever' }
    await expectOf(visits.updateVisit(visitUuid, attributes), { data: attributes }, `POST /visit/${visitUuid}`)
    await expectOf(visits.getVisitType(), { data: { results: among({ name: 'OPD' }) } }, 'GET /visittype')
    await expectOf(visits.endVisit(visitUuid), ended, 'POST /visit/endVisit', { visitUuid })
    const next = { patient: patientUuid, visitType: 'OPD', location: OPD }
    await expectOf(visits.createVisit(next), { data: { uuid: anyText, stopDatetime: null } }, 'POST /visit')
    const opened = (await visits.search(open)).data.results[0]
    const ending = Promise.resolve(visits.endVisitAndCreateEncounter?.(String(opened?.uuid), { patientUuid }))
    await expectOf(ending, { data: { visitUuid: opened?.uuid } }, 'POST /visit/endVisitAndCreateEncounter', {
      visitUuid: opened?.uuid,
    })
    expect((await visits.search(open)).data.results).toEqual([])
  })

  it('reads observations by patient, visit, encounter and identifier, and as a flow sheet', async () => {
    const { observationsService: observations } = services
    const pulse = { data: [{ value: 72 }] }
    const ofPatient = { concept: 'Pulse', patientUuid, numberOfVisits: '1', scope: 'latest' }
    await expectOf(observations.fetch(patientUuid, ['Pulse'], 'latest', 1), pulse, 'GET /observations', ofPatient)
    const ofVisit = { concept: ['Pulse', 'Height'], obsIgnoreList: 'Note', filterObsWithOrders: 'false', visitUuid }
    await expectOf(
      observations.fetch(patientUuid, ['Pulse', 'Height'], null, 2, visitUuid, ['Note'], false),
      pulse,
      'GET /observations',
      ofVisit,
    )
    await expectOf(observations.fetchForEncounter(encounterUuid, ['Pulse']), pulse, 'GET /observations', {
      encounterUuid,
      concept: 'Pulse',
    })
    await expectOf(observations.fetchForPatientProgram('p', ['Pulse']), { data: [] }, 'GET /observations', {
      patientProgramUuid: 'p',
      concept: 'Pulse',
    })
    const observationUuid = String(saved.observations?.[0]?.uuid)
    await expectOf(
      observations.getByUuid(observationUuid),
      { data: { groupMembers: pulse.data } },
      'GET /observations',
      { observationUuid },
    )
    await expectOf(observations.getObsRelationship(observationUuid), { data: [] }, 'GET /obsrelationships', {
      targetObsUuid: observationUuid,
    })
    const sheet = observations.getObsInFlowSheet(
      patientUuid,
      'Second Vitals',
      null,
      null,
      ['Pulse'],
      1,
      null,
      null,
      null,
      new Date(2026, 0, 5),
    )
    const asked = {
      patientUuid,
      conceptSet: 'Second Vitals',
      conceptNames: 'Pulse',
      numberOfVisits: '1',
      startDate: '2026-01-05T00:00:00.000',
    }
    await expectOf(sheet, { data: { headers: [{ name: 'Pulse' }] } }, 'GET /observations/flowSheet', asked)
  })

  it('reads concepts in the language in force', async () => {
    const { conceptSetService: concepts } = services
    const byName = { s: 'byFullySpecifiedName', name: 'Vitals', locale: 'en' }
    await expectOf(
      concepts.getConcept({ name: 'Vitals' }),
      { data: { results: [{ display: 'Vitals' }] } },
      'GET /concept',
      byName,
    )
    const ofProgram = { entityUuid: 'p', mappingType: 'program_obstemplate', s: 'byEntityAndMappingType' }
    const entered = { drugOrders: [{ drugNonCoded: 'Tea' }] }
    await expectOf(concepts.getComputedValue(entered), { data: entered }, 'POST /zanvikencountermodifier')
    await expectOf(concepts.getObsTemplatesForProgram('p'), { data: { results: [] } }, 'GET /entitymapping', ofProgram)
  })

  it('tells diagnoses of this encounter from past ones, finds and deletes them', async () => {
    const { diagnosisService: diagnoses } = services
    const obsUuid = String(saved.zanvikDiagnoses?.[0]?.existingObs)
    const current = {
      savedDiagnosesFromCurrentEncounter: [
        { existingObs: obsUuid, diagnosisStatus: 'RULED OUT', inCurrentEncounter: true },
      ],
    }
    await expectOf(
      diagnoses.populateDiagnosisInformation(patientUuid, { encounterUuid }),
      current,
      'GET /diagnosis/search',
      { patientUuid },
    )
    const past = {
      pastDiagnoses: among({ existingObs: null, previousObs: obsUuid }),
      savedDiagnosesFromCurrentEncounter: [],
    }
    await expectOf(diagnoses.getPastAndCurrentDiagnoses(patientUuid, null), past, 'GET /diagnosis/search', {
      patientUuid,
    })
    await expectOf(diagnoses.getAllFor('anae'), { data: among({ conceptName: 'Anaemia' }) }, 'GET /emrapi/concept', {
      term: 'anae',
      limit: '20',
    })
    const ofCode = {
      v: 'custom:(uuid,name,setMembers)',
      code: 'Diagnosis Concept Set',
      source: 'org.openmrs.module.emrapi',
    }
    await expectOf(
      diagnoses.getDiagnosisConceptSet(),
      { data: { results: [{ uuid: conceptUuid('Diagnosis Concept Set') }] } },
      'GET /concept',
      ofCode,
    )
    await expectOf(diagnoses.deleteDiagnosis(obsUuid), { status: 200 }, 'GET /diagnosis/delete', { obsUuid })
    await expectOf(diagnoses.getDiagnoses(patientUuid, visitUuid), { data: [] }, 'GET /diagnosis/search', {
      patientUuid,
      visitUuid,
    })
  })

  it('reads prescriptions and what prescribing needs, and voids one', async () => {
    const { orderTypeService: orderTypes, treatmentService: treatment } = services
    const tea = { drugNonCoded: 'Tea' }
    const order = { ...tea, isActive: expect.any(Function) }
    const ofVisit = treatment.getPrescribedAndActiveDrugOrders(patientUuid, null, false, [visitUuid], new Date(0))
    const asked = { patientUuid, getOtherActive: 'false', visitUuids: visitUuid, startDate: '1970-01-01T00:00:00.000Z' }
    await expectOf(ofVisit, { data: { visitDrugOrders: [order] } }, 'GET /drugOrders/prescribedAndActive', asked)
    // Dates count only where the settings of programs say so.
    await expectOf(
      treatment.getActiveDrugOrders(patientUuid, new Date(), new Date()),
      among(tea),
      'GET /drugOrders/active',
      { patientUuid },
    )
    const latest = { patientUuid, numberOfVisits: '1', includeActiveVisit: 'true' }
    await expectOf(treatment.getPrescribedDrugOrders(patientUuid, true, 1), [order], 'GET /drugOrders', latest)
    const inactive = treatment.getAllDrugOrdersFor(patientUuid, null, null, false)
    await expectOf(
      inactive,
      expect.not.arrayContaining([expect.objectContaining(tea)]),
      'GET /drugOrders/drugOrderDetails',
      { patientUuid, isActive: 'false' },
    )
    await expectOf(treatment.getConfig(), { data: { routes: among({ name: 'Oral' }) } }, 'GET /config/drugOrders')
    await expectOf(treatment.getNonCodedDrugConcept(), conceptUuid('Other Medicine'), 'GET /sql/globalproperty', {
      property: 'drugOrder.drugOther',
    })
    await expectOf(orderTypes.loadAll(), among({ display: 'Lab Order' }), 'GET /ordertype', { v: anyText })
    expect(orderTypes.getOrderTypeUuid('Lab Order')).toEqual(anyText)
    await treatment.voidDrugOrder({ uuid: saved.drugOrders?.[0]?.uuid })
    expect(await treatment.getPrescribedDrugOrders(patientUuid, true, 1)).toEqual([])
  })

  it('reads the forms of a disease: the latest of each, or all within given dates', async () => {
    const { diseaseTemplateService: diseases, encounterService } = services
    const templateName = 'All Observation Templates'
    const visit = { patientUuid, type: 'OPD', start: new Date('2001-03-05T09:00:00Z') }
    await encounterService.create({
      patientUuid,
      visitUuid: device.server.hospital.visits.open(visit).uuid,
      encounterDateTime: '2001-03-05T10:00:00.000Z',
      observations: [vitals(60)],
    })
    const form = (pulse: number) => ({
      name: 'Second Vitals',
      encounters: [{ observations: [{ groupMembers: [{ value: pulse }] }] }],
    })
    expect(await diseases.getLatestDiseaseTemplates(patientUuid, [{ templateName }])).toMatchObject([
      { name: templateName, obsTemplates: [form(72)] },
    ])
    expect(
      await diseases.getAllDiseaseTemplateObs(patientUuid, templateName, null, new Date(2002, 0, 5)),
    ).toMatchObject({ obsTemplates: [form(60)] })
    expect(device.server.journal.records.at(-1)?.body).toMatchObject({
      startDate: null,
      endDate: expect.stringMatching(/^2002-01-05T00:00:00[+-]\d{4}$/),
    })
  })

  it('reads lab results of a patient or of visits, and of nobody none', async () => {
    const { labOrderResultService: lab } = services
    const results = { labAccessions: expect.any(Array), tabular: { tabularResult: { orders: expect.any(Array) } } }
    await expectOf(
      lab.getAllForPatient({ patientUuid, numberOfVisits: 0, visitUuids: [] }),
      results,
      'GET /labOrderResults',
      { patientUuid },
    )
    await expectOf(lab.getAllForPatient({ patientUuid, visitUuids: [visitUuid] }), results, 'GET /labOrderResults', {
      visitUuids: visitUuid,
    })
    await expect(lab.getAllForPatient({})).rejects.toBe('patient uuid is mandatory')
  })

  it('reads patients, their beds, dispositions and providers', async () => {
    const { bedService, dispositionService: dispositions, patientService: patients, providerService } = services
    const found = among({ uuid: patientUuid })
    await expectOf(patients.getPatient(patientUuid), { data: { uuid: patientUuid } }, `GET /patient/${patientUuid}`, {
      v: 'full',
    })
    await expectOf(patients.search('asha'), { data: { pageOfResults: found } }, 'GET /search/patient', {
      q: 'asha',
      startIndex: '0',
      loginLocationUuid: anyText,
    })
    const active = { q: 'emrapi.sqlSearch.activePatients' }
    await expectOf(patients.findPatients(active), { data: found }, 'GET /sql', active)
    await expectOf(patients.getRelationships(patientUuid), { data: { results: [] } }, 'GET /relationship', {
      person: patientUuid,
      v: 'full',
    })
    const context = { data: { additionalPatientIdentifiers: { 'National ID': '44-9' } } }
    await expectOf(patients.getPatientContext(patientUuid, [], ['National ID']), context, 'GET /patientcontext', {
      patientUuid,
      patientIdentifiers: 'National ID',
    })
    await expectOf(bedService.getAssignedBedForPatient(patientUuid, visitUuid), undefined, 'GET /beds', {
      patientUuid,
      v: 'full',
      visitUuid,
      s: 'bedDetailsFromVisit',
    })
    const admitted = { data: [{ code: 'ADMIT' }] }
    await expectOf(dispositions.getDispositionByVisit(visitUuid), admitted, 'GET /disposition/visit', { visitUuid })
    await expectOf(dispositions.getDispositionByPatient(patientUuid, 1), admitted, 'GET /disposition/patient', {
      patientUuid,
      numberOfVisits: '1',
    })
    await expectOf(providerService.search('a'), { data: { results: among({ uuid: anyText }) } }, 'GET /provider', {
      q: 'a',
      v: 'full',
    })
  })

  it('reads locations', async () => {
    const { $zanvikCookieStore, locationService: locations } = services
    const byTag = { s: 'byTags', tags: 'Login Location', v: 'default', operator: 'ALL' }
    await expectOf(
      locations.getAllByTag('Login Location'),
      { data: { results: among({ uuid: OPD }) } },
      'GET /location',
      byTag,
    )
    $zanvikCookieStore.put('zanvik.user.location', { uuid: OPD })
    await expectOf(locations.getLoggedInLocation(), { name: 'OPD' }, `GET /location/${OPD}`)
    await expectOf(locations.getVisitLocation(OPD), { data: { uuid: anyText } }, `GET /visitLocation/${OPD}`)
  })
})

it('tells of every visit in ten years, though the server hands out fifty at a time', async () => {
  for (let month = 1; month <= 120; month++)
    device.server.hospital.visits.open({ patientUuid, type: 'OPD', locationUuid: OPD, start: new Date(2015, month) })
  const { data } = await services.visitService.search({ patient: patientUuid, includeInactive: true })
  expect(new Set(data.results.map(({ uuid }) => uuid)).size).toBe(120)
})

it('names the ward of a patient who has a bed', async () => {
  const physicalLocation = { name: 'Room 2', parentLocation: { uuid: 'w7', display: 'Ward 7' } }
  device.server.faults.add({
    request: 'GET */beds',
    status: 200,
    body: { results: [{ bedId: 4, bedNumber: '2A', physicalLocation }] },
  })
  const bed = { wardName: 'Ward 7', wardUuid: 'w7', physicalLocationName: 'Room 2', bedNumber: '2A', bedId: 4 }
  expect(await services.bedService.getAssignedBedForPatient(patientUuid)).toEqual(bed)
})

it('shows lab results in the order of the catalogue from the first time on', async () => {
  const { labOrderResultService } = services
  const found = async () =>
    (await labOrderResultService.getAllForPatient({ patientUuid: people.meena.uuid })).labAccessions
  const slow = device.server.faults.add({ request: '*/concept', delay: 300 })
  const first = await found()
  slow()
  expect(first.length).toBeGreaterThan(0)
  expect(first).toEqual(await found())
  expect(first.flat().some(({ sortWeight }) => Number(sortWeight) < 999)).toBe(true)
})

it('shows lab results without waiting long for a catalogue that does not come', async () => {
  const configurationService = asValue({ getConfigurations: () => new Promise(() => {}) })
  const waiting = await aDevice({ platform: 'online', services: [{ configurationService }] })
  const { labOrderResultService } = (await waiting.logIn('doctor', 'Doctor123')) as typeof services
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const found = labOrderResultService.getAllForPatient({ patientUuid: people.meena.uuid })
  let isFound = false
  void found.then(() => {
    isFound = true
  })
  while (!isFound) await vi.advanceTimersByTimeAsync(100)
  vi.useRealTimers()
  const { labAccessions } = await found
  expect(new Set(labAccessions.flat().map(({ sortWeight }) => sortWeight))).toEqual(new Set([999]))
})

it('has an answer for every configuration that the device stores', async () => {
  const names = Object.keys(referenceKeys).filter(name => name !== 'loginLocationToEncounterTypeMapping')
  const found = await services.configurationService.getConfigurations([...names, 'radiologyObservationConfig'])
  expect(
    Object.entries(found).filter(([, data]) => !data || (data as { results?: unknown[] }).results?.length === 0),
  ).toEqual([])
})

it('asks for a configuration, a location or a concept once', async () => {
  const all = ['genderMap', 'defaultEncounterType', 'allTestsAndPanelsConcept', 'loginLocationToEncounterTypeMapping']
  const [found] = await Promise.all([
    services.configurationService.getConfigurations(all),
    services.configurationService.getConfigurations(['genderMap']),
  ])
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

it('asks anew for what has not come, and keeps what comes in the end', async () => {
  const answer = device.server.faults.hold('*/ordertype')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const first = services.orderTypeService.loadAll()
  await vi.advanceTimersByTimeAsync(3000)
  vi.useRealTimers()
  device.server.faults.clear()
  await services.orderTypeService.loadAll()
  answer()
  await first
  await services.orderTypeService.loadAll()
  expect(device.server.journal.requests).toHaveLength(2)
})

it('tells of a configuration that could not be had, and keeps the others', async () => {
  device.server.faults.add({ request: 'GET *config/patient', status: 500 })
  await expect(services.configurationService.getConfigurations(['genderMap', 'patientConfig'])).rejects.toMatchObject({
    status: 500,
  })
  expect(await services.configurationService.getConfigurations(['genderMap'])).toHaveProperty('genderMap')
})

it.each<[string, (page: DevicePage) => Promise<unknown>]>([
  ['a saved encounter', page => page.encounterService.create({ patientUuid })],
  ['a patient without an encounter today', page => page.encounterService.find({ patientUuid, providerUuids: [] })],
  ['diagnoses', page => page.diagnosisService.getDiagnoses(patientUuid)],
  ['drugs', page => page.treatmentService.getAllDrugOrdersFor(patientUuid)],
  ['dispositions', page => page.dispositionService.getDispositionByPatient(patientUuid)],
  ['dispositions of a visit', page => page.dispositionService.getDispositionByVisit('visit')],
  ['the type of an encounter', page => page.encounterService.getEncounterType(null, 'location')],
  ['a concept', page => page.conceptSetService.getConcept({ name: 'All_Tests_and_Panels' })],
  ['the choices of a disposition', page => page.dispositionService.getDispositionActions()],
  ['login locations', page => page.locationService.getAllByTag('Login Location')],
  ['the place of visits', page => page.locationService.getVisitLocation('location')],
])('does not take the notice of a network for %s', async (_, ask) => {
  device.server.faults.add({ request: '*', status: 200, body: { message: 'Please accept our terms' } })
  await expect(ask(services)).rejects.toMatchObject({ status: 502 })
})

it('uploads documents with their format', async () => {
  const upload = async (...[file, name, type]: string[]) => {
    await services.visitDocumentService.saveFile(String(file), patientUuid, undefined, name, type)
    return device.server.journal.sentTo('uploadDocument').at(-1)?.body
  }
  expect(await upload('data:image/png;base64,iVBOR')).toMatchObject({
    content: ',iVBOR',
    format: 'png',
    fileType: 'file',
  })
  expect(await upload('data:video/x;base64,AA', 'clip.final.mp4', 'video')).toMatchObject({
    format: 'mp4',
    fileType: 'video',
  })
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

it.each(['soon', '2026-13-45', true, {}])('does not date back for a cookie that holds %j', held => {
  const { $zanvikCookieStore, constants, retrospectiveEntryService } = device.openPage() as typeof services
  $zanvikCookieStore.put(constants.retrospectiveEntryEncounterDateCookieName, held, { path: '/' })
  retrospectiveEntryService.initializeRetrospectiveEntry()
  expect(retrospectiveEntryService.getRetrospectiveDate()).toBeNull()
})
