/*
 * Puts records straight into a device's store and reads them back through the services of its
 * page, once for each platform. A device is built before each test with its clock at `NOW`, and
 * `services` and `store` are set from it, so they hold nothing while the tests are still being
 * collected. Tests write through `store`, ask through `services`, and compare the answers with
 * what the screens expect. Where the two platforms answer differently, `isTablet` chooses the
 * expected value. The observation tests share a further set of visits and encounters, which is
 * written after the outer preparation has run.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { aDevice, type DevicePage, platforms, type TestDevice } from '../../../../tests/device/testDevice'
import { storeOf } from '../../offline/store/storeOf'
import type { NativeObjects } from '../../offline/store/tablet/nativeObjects'
import type { ConceptRecord } from '../../records/metadata'
import {
  aConcept,
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
  aVisit,
  people,
} from '../../records/testRecords'

/**
 * The builders are not given a patient for the visits and encounters below, so these reads find
 * them only while the builders' default is this same person.
 */
const patientUuid = people.meena.uuid

/**
 * Months count from zero here, so this is 26 December 2026, ten in the morning local time. The
 * dates in the tests are chosen around it.
 */
const NOW = new Date(2026, 11, 26, 10)

describe.each(platforms)('records on %s', platform => {
  let services: DevicePage
  let store: TestDevice['store']
  beforeEach(async () => {
    const device = await aDevice({ platform, time: NOW })
    services = device.openPage()
    store = storeOf(services)
  })
  // Must be known while the tests are collected, because `it.runIf` reads it before any
  // `beforeEach` has run.
  const isTablet = platform === 'android'

  describe('observations', () => {
    // The voided pulse has a value of its own, 300, so that it shows at once if it slips into an
    // answer.
    const [pulse, voided] = [anObservation('Pulse', 72), anObservation('Pulse', 300, { voided: true })]
    // The voided pulse stands first in the group. A search that takes the first Pulse without
    // looking at `voided` would answer 300 instead of 72.
    const vitals = anObservation('Vitals', null, { groupMembers: [voided, pulse, anObservation('Height', 160)] })
    const values = (answer: { readonly data: readonly { readonly value?: unknown }[] }) =>
      answer.data.map(({ value }) => value)

    beforeEach(async () => {
      // The stored set lists Pulse alone. Height is recorded in the same group without being a
      // member here, and must still come back with the group.
      const [set, member] = [aConcept('Vitals'), aConcept('Pulse')]
      await store.insertConceptAndUpdateHierarchy({ results: [{ ...set, setMembers: [member] }] })
      await store.insertVisitData(aVisit({ uuid: 'old', startDatetime: '2026-11-01T09:00:00.000+0000' }))
      await store.insertVisitData(aVisit({ uuid: 'new', startDatetime: '2026-12-01T09:00:00.000+0000' }))
      // The encounter of the newer visit goes in before that of the older one, so the order of
      // storing cannot pass for the order of the visits.
      await store.insertEncounterData(anEncounter({ visitUuid: 'new', observations: [vitals] }))
      await store.insertEncounterData(anEncounter({ visitUuid: 'old', observations: [anObservation('Pulse', 60)] }))
      // No visit is named for this note. The tests below depend on that: it comes on top of the
      // latest visits, and belongs to a visit only by its day.
      await store.insertEncounterData(anEncounter({ observations: [anObservation('Note', 'Cough')] }))
    })

    it('are found inside the groups that hold them, of the latest visits', async () => {
      // `count` is the number of latest visits to look through, not the number of observations
      // wanted.
      const fetch = (names: string[], count?: number, visit?: string) =>
        services.observationsService.fetch(patientUuid, names, 'latest', count, visit)
      // One visit means `new`: 72 is found inside Vitals, 60 belongs to the older visit, and 300
      // is voided.
      expect(values(await fetch(['Pulse'], 1))).toEqual([72])
      // Two visits give 72 and 60, and the note comes without using up either place. `sort`
      // without a comparison goes by text, so the numbers stand before Cough whatever order the
      // service answers in.
      expect(values(await fetch(['Note', 'Pulse'], 2)).sort()).toEqual([60, 72, 'Cough'])
      // A named visit is searched even though it is not the latest one.
      expect(values(await fetch(['Pulse'], undefined, 'old'))).toEqual([60])
      // Asked for by its own name, a group comes back whole but without its voided member: 300,
      // 72, 160 becomes 72, 160.
      const [group] = (await fetch(['Vitals'], 1)).data
      expect(group?.groupMembers?.map(({ value }) => value)).toEqual([72, 160])
      // An empty list of names finds nothing, whereas `null` in later tests asks for everything.
      expect((await fetch([], 1)).data).toEqual([])
    })

    it('are found in any capitals, also while the store has their concept only inside a set', async () => {
      // Note and NOTE are two concepts that differ in their capitals alone, which would send a
      // search that compares names loosely from one to the other and back.
      const [templates, signs, note, other] = ['All Observation Templates', 'Signs', 'Note', 'NOTE'].map(name =>
        aConcept(name),
      )
      const setMembers = [{ ...signs, setMembers: [note, other] }]
      await store.insertConceptAndUpdateHierarchy({ results: [{ ...templates, setMembers } as ConceptRecord] })
      // Taken out before the spy replaces it, since a call through `store` inside the replacement
      // would call the replacement again. It is run apart from its object and so must not rely on
      // `this`.
      const { getConceptByName } = store
      // Eight reads go through to the real store and the ninth is rejected, which turns a search
      // without end into a plain failure.
      let reads = 0
      // Else an endless search would never let the test go on.
      vi.spyOn(store, 'getConceptByName').mockImplementation(name =>
        ++reads < 9 ? getConceptByName(name) : Promise.reject(new Error('Has no end')),
      )
      // The counter runs on over the three spellings. A total of one means that the second and
      // third are answered without reading a concept again.
      for (const name of ['Note', 'note', 'NOTE'])
        expect(values(await services.observationsService.fetch(patientUuid, [name], 'latest', 2))).toEqual(['Cough'])
      // All templates are a device's largest record.
      expect(reads).toBe(1)
    })

    it('are found by the name that the hospital has given to their concept since', async () => {
      // The uuid is that of the recorded Pulse and the name is new, so the uuid is the one link
      // between the old observation and the concept asked for.
      const renamed = { ...aConcept('Heart rate'), uuid: String(pulse.concept.uuid) }
      // Replaces the Vitals set of the preparation. The encounter is left as it was and still says
      // Pulse inside.
      await store.insertConceptAndUpdateHierarchy({ results: [{ ...aConcept('Vitals'), setMembers: [renamed] }] })
      const { data } = await services.observationsService.fetch(patientUuid, ['Heart rate'], 'latest', 1)
      // The answer carries the new name, not the one recorded with the value, so a screen that
      // asked for Heart rate can match it.
      expect(data).toMatchObject([{ value: 72, concept: { name: 'Heart rate' } }])
    })

    it('are found in their groups also where only a set within a set names their concept', async () => {
      const colour = aConcept('Colour', { datatype: { name: 'Text' } })
      const skin = { ...aConcept('Skin'), setMembers: [colour] }
      const signs = { ...aConcept('Signs'), setMembers: [skin] }
      const templates = { ...aConcept('All Observation Templates'), setMembers: [signs] }
      // One record holds the four levels, templates, Signs, Skin and Colour. The inner ones get no
      // record of their own, so their names must be found by going down through the members.
      await store.insertConceptAndUpdateHierarchy({ results: [templates] })
      // The observations are nested in the same way as the sets: Colour lies in Skin, and Skin in
      // Signs.
      const groupMembers = [anObservation('Skin', null, { groupMembers: [anObservation('Colour', 'Blue')] })]
      await store.insertEncounterData(
        anEncounter({ visitUuid: 'new', observations: [anObservation('Signs', null, { groupMembers })] }),
      )
      const { conceptSetService, observationsService } = services
      // Both spellings mean one concept, and its value may come back once only, not once for each
      // name.
      expect(values(await observationsService.fetch(patientUuid, ['colour', 'Colour'], null, 1))).toEqual(['Blue'])
      // The copies of sets that stand in others may lack members.
      const known = async (name: string) => (await conceptSetService.getConcept({ name })).data.results.length
      // Colour has no members that could be missing, so its copy is good enough and gives one
      // result. Skin is a set, and gives none until it is stored itself.
      expect([await known('colour'), await known('Skin')]).toEqual([1, 0])
    })

    it('keep the name by which they are asked for when their field had a shorter one', async () => {
      // Class and data type are spelled out because folding goes by them: they tell which member
      // holds the value and which a detail of it.
      const part = (name: string, value: unknown, conceptClass: string, dataType: string) =>
        anObservation(name, value, { concept: { uuid: name, name, conceptClass, dataType } })
      // Folding turns this group into one observation: the coded Symptom gives the value Fever,
      // and the member of class Duration gives the duration 3. The shorter `label` must not take
      // the place of the concept's name.
      const complaint = {
        ...part('Complaint Data', null, 'Concept Details', 'N/A'),
        label: 'Complaint',
        groupMembers: [part('Symptom', { name: 'Fever' }, 'Misc', 'Coded'), part('Since', 3, 'Duration', 'Numeric')],
      }
      const history = aConcept('History', { setMembers: [aConcept('Complaint Data')] })
      await store.insertConceptAndUpdateHierarchy({ results: [history] })
      const observations = [anObservation('History', null, { groupMembers: [complaint] })]
      await store.insertEncounterData(anEncounter({ observations }))
      const { data } = await services.observationsService.fetch(patientUuid, ['Complaint Data'], null, 1)
      // The name is checked together with the folded value, because a caller that asked for
      // Complaint Data looks for its answer under exactly that name.
      expect(data).toMatchObject([{ value: 'Fever', duration: 3, concept: { name: 'Complaint Data' } }])
    })

    // Only the tablet is tested, as the count is taken at the native object that reads its
    // concepts.
    it.runIf(isTablet)('are found without a look at all templates, which would hold up the screen', async () => {
      const { AndroidConceptDbService } = services as unknown as Pick<NativeObjects, 'AndroidConceptDbService'>
      const signs = aConcept('Signs', { setMembers: [aConcept('Sugar')] })
      const templates = aConcept('All Observation Templates', { setMembers: [signs] })
      // Signs is stored a second time, as a record of its own. That is what lets the search climb
      // from Sugar to its set without opening the templates.
      for (const set of [templates, signs]) await store.insertConceptAndUpdateHierarchy({ results: [set] })
      // The spy comes after the storing, so that lookups made while storing do not count.
      const reads = vi.spyOn(AndroidConceptDbService, 'getConceptByName')
      await services.observationsService.fetch(patientUuid, ['Sugar'], null, 1)
      // The whole list of calls is compared, so one more read, such as that of All Observation
      // Templates, fails the test.
      expect(reads.mock.calls).toEqual([['Sugar'], ['Signs']])
    })

    it('that are not sent count to a visit only if it lasted to their day', async () => {
      // Despite its name, this visit starts on 25 December, the day before `NOW`. The note is
      // expected in it and not in `old`, which starts on 1 November.
      await store.insertVisitData(aVisit({ uuid: 'today', startDatetime: '2026-12-25T09:00:00.000+0000' }))
      const ofVisit = (visit: string) => services.observationsService.fetch(patientUuid, ['Note'], null, null, visit)
      expect(values(await ofVisit('old'))).toEqual([])
      expect(values(await ofVisit('today'))).toEqual(['Cough'])
      // With `null` for the names the service takes another way, without any search by concept,
      // and the rule about the day has to hold there too.
      const all = (visit: string) => services.observationsService.fetch(patientUuid, null, null, null, visit)
      // No encounter names `today` as its visit, so the note is its whole answer. For `old` it
      // matters only that the note is absent.
      expect([values(await all('old')), values(await all('today'))]).toEqual([
        expect.not.arrayContaining(['Cough']),
        ['Cough'],
      ])
    })

    it('come all for a visit, with their details folded', async () => {
      // The class Concept Details marks a group that stands for one value with its details, and is
      // therefore folded.
      const concept = { uuid: 'c1', name: 'Temperature Data', conceptClass: 'Concept Details' }
      const details = anObservation('Temperature Data', null, {
        concept,
        groupMembers: [anObservation('Temperature', 38)],
      })
      await store.insertVisitData(aVisit({ uuid: 'third', startDatetime: '2026-10-01T09:00:00.000+0000' }))
      await store.insertEncounterData(
        anEncounter({ visitUuid: 'third', observations: [anObservation('Signs', null, { groupMembers: [details] })] }),
      )
      const { data } = await services.observationsService.fetch(patientUuid, null, null, undefined, 'third')
      // The first member of Signs is Temperature Data, recorded with `null`. After folding it
      // bears the 38 of its own member.
      expect(data[0]?.groupMembers?.[0]?.value).toBe(38)
    })

    it('stay abnormal when they stand with their details in no other group', async () => {
      const ofClass = (name: string, conceptClass: string, dataType: string) => ({
        concept: { uuid: name, name, conceptClass, dataType },
      })
      // This group lies directly in the encounter. Picking Sugar out of it by name must not lose
      // the Sugar Abnormal beside it, which is where the flag comes from.
      const observation = anObservation('Sugar Data', null, {
        ...ofClass('Sugar Data', 'Concept Details', 'N/A'),
        groupMembers: [
          anObservation('Sugar', 300, ofClass('Sugar', 'Misc', 'Numeric')),
          anObservation('Sugar Abnormal', true, ofClass('Sugar Abnormal', 'Abnormal', 'Boolean')),
        ],
      })
      const setMembers = [aConcept('Sugar'), aConcept('Sugar Abnormal')]
      await store.insertConceptAndUpdateHierarchy({ results: [{ ...aConcept('Sugar Data'), setMembers }] })
      await store.insertEncounterData(anEncounter({ visitUuid: 'new', observations: [observation] }))
      // The value's name, the same name twice and the name of the group each lead to one
      // observation with 300 and its flag. It is named after what was asked for.
      for (const names of [['Sugar'], ['Sugar', 'Sugar'], ['Sugar Data']]) {
        const { data } = await services.observationsService.fetch(patientUuid, names, null, 1)
        expect(data).toEqual([
          expect.objectContaining({ value: 300, abnormal: true, concept: expect.objectContaining({ name: names[0] }) }),
        ])
      }
      // The visit also holds the vitals of the preparation, which need not be abnormal, so it is
      // enough that one observation is.
      const { data } = await services.observationsService.fetch(patientUuid, null, null, null, 'new')
      expect(data.map(({ abnormal }) => abnormal)).toContain(true)
    })
  })

  it('answers concepts, and asks for them in the language in force', async () => {
    await store.insertConceptAndUpdateHierarchy({ results: [aConcept('Vitals')] })
    // Kept in a variable because `getConcept` writes the language into the very object it is
    // given, as the check two lines on shows.
    const query = { name: 'Vitals' }
    expect((await services.conceptSetService.getConcept(query)).data.results[0]?.name.name).toBe('Vitals')
    expect(query).toEqual({ name: 'Vitals', locale: 'en' })
    // An unknown name is no failure: the promise is kept, with an empty list.
    expect(await services.conceptSetService.getConcept({ name: 'Unknown' })).toEqual({ data: { results: [] } })
  })

  it('answers all stored visits, whatever else is asked for', async () => {
    const visit = aVisit({
      uuid: 'v1',
      startDatetime: '2026-11-01T09:00:00.000+0000',
      stopDatetime: '2026-11-02T09:00:00.000+0000',
    })
    for (const each of [visit, aVisit({ uuid: 'v2' })]) await store.insertVisitData(each)
    // The request asks to leave out inactive visits, yet v1, which has an end, is answered as
    // well.
    const { data } = await services.visitService.search({ patient: patientUuid, includeInactive: false })
    expect(data.results.map(({ uuid }) => uuid)).toEqual(['v2', 'v1'])
    // The summary is the stored visit itself, except that the tablet gives the type of visit as
    // OPD.
    expect((await services.visitService.getVisitSummary('v1')).data).toEqual({
      ...visit,
      visitType: isTablet ? 'OPD' : visit.visitType,
    })
    // Unlike a concept, an unknown visit is a failure, and the error names the uuid that was
    // sought.
    await expect(services.visitService.getVisitSummary('v3')).rejects.toThrow('v3')
  })

  it('puts lab results into the order of the catalogue, the newest first', async () => {
    // The order of the catalogue is T1, P, S, T2, where P is a panel. The results below arrive in
    // a different one.
    const members = ['T1', 'P', 'S', 'T2'].map(name => ({ name: { name } }))
    await store.insertReferenceData('AllTestsAndPanelsConcept', { results: [{ setMembers: members }] }, null)
    // The number sets uuid, month and lower limit together: 3 gives `a3`, March 2017 and a
    // `minNormal` of 2, while 1 gives a `minNormal` of 0.
    const line = (accession: number, testName: string, panelName?: string) => ({
      accessionUuid: `a${accession}`,
      accessionDateTime: `2017-0${accession}-01T10:00:00.000+0000`,
      testName,
      panelName,
      minNormal: accession - 1,
      maxNormal: 5,
    })
    const results = [line(1, 'S'), line(3, 'T2', 'P'), line(3, 'S'), line(3, 'T1', 'P'), line(2, 'X')]
    await store.insertLabOrderResults(patientUuid, {
      results,
      tabularResult: {
        dates: [],
        orders: [
          { index: 1, testName: 'S' },
          { index: 2, testName: 'T1' },
        ],
        values: [],
      },
    })
    const { labAccessions, tabular } = await services.labOrderResultService.getAllForPatient({ patientUuid })
    // March comes first. Panel P stands before S as in the catalogue and draws its own tests T1
    // and T2 in behind it, though T2 alone would come after S. February has X, which the catalogue
    // lacks and which is kept; January has S.
    expect(labAccessions.map(lines => lines.map(({ orderName }) => orderName))).toEqual([
      ['P', 'T1', 'T2', 'S'],
      ['X'],
      ['S'],
    ])
    // The January line runs from 0 to 5 and counts as having no range; the February line runs from
    // 1 to 5 and has one.
    expect([labAccessions[2]?.[0]?.hasRange, labAccessions[1]?.[0]?.hasRange]).toEqual([false, true])
    // The table follows the catalogue too, although its own `index` puts S before T1.
    expect(tabular.getTestOrderLabels().map(({ testName }) => testName)).toEqual(['T1', 'S'])
    expect(
      (await services.labOrderResultService.getAllForPatient({ patientUuid, initialAccessionCount: 1 })).labAccessions,
    ).toHaveLength(1)
    expect((await services.labOrderResultService.getAllForPatient({ patientUuid: 'other' })).labAccessions).toEqual([])
    // The reason is a bare string and not an `Error`, hence `toBe` in place of `toThrow`. Uuids of
    // visits do not make up for the patient.
    await expect(services.labOrderResultService.getAllForPatient({ visitUuids: ['v1'] })).rejects.toBe(
      'patient uuid is mandatory',
    )
  })

  it('knows the types of orders once they are loaded', async () => {
    // Loading succeeds even with nothing stored, and the lookup then answers `undefined` at once,
    // without a promise.
    await services.orderTypeService.loadAll()
    expect(services.orderTypeService.getOrderTypeUuid('Lab Order')).toBeUndefined()
    await store.insertReferenceData('OrderType', { results: [{ uuid: 'o1', display: 'Lab Order' }] }, null)
    // Types stored after the first load are asked for only after loading again.
    await services.orderTypeService.loadAll()
    expect(services.orderTypeService.getOrderTypeUuid('Lab Order')).toBe('o1')
  })

  it('finds patients, and puts at the head of a page what the platform shows there', async () => {
    await store.insertReferenceData('PersonAttributeType', { results: [attributeTypes.phone] }, null)
    // Created on 20 December, six days before `NOW`, which decides the answers about recent
    // patients below.
    const patient = aPatient({ nationalId: '44', phone: '98', dateCreated: '2026-12-20T09:00:00.000+0000' })
    await store.createPatient({ patient: aPatient({ givenName: 'Tara' }) })
    await store.createPatient({ patient })
    // The capitals of the name do not matter. `toMatchObject` compares the length of a list too,
    // so one patient must be found and no more.
    expect((await services.patientService.search('asha')).data.pageOfResults).toMatchObject([
      { uuid: patient.uuid, addressFieldValue: { cityVillage: 'Rampur' } },
    ])
    const recent = async (days: number | null) =>
      (await services.patientService.getRecentPatients?.(days))?.data.pageOfResults.map(({ uuid }) => uuid)
    // Six days lie outside the one day asked for, so the first list is empty; with `null` the
    // patient is listed.
    expect([await recent(1), await recent(null)]).toEqual([[], [patient.uuid]])
    const { data } = await services.patientService.getPatient(patient.uuid)
    expect(data.person).toMatchObject({
      preferredName: { givenName: 'Asha' },
      preferredAddress: { cityVillage: 'Rampur' },
    })
    await expect(services.patientService.getPatient('nobody')).rejects.toThrow('nobody')
    const context = (await services.patientService.getPatientContext(patient.uuid, ['phoneNumber'], ['National ID']))
      .data
    // The tablet leaves both fields out, although phone and identifier were stored with the
    // patient; the browser app shows them.
    expect([
      context.personAttributes?.phoneNumber?.value,
      context.additionalPatientIdentifiers?.['National ID'],
    ]).toEqual(isTablet ? [undefined, undefined] : ['98', '44'])
  })

  describe('locations', () => {
    const [clinic, hospital] = ['Clinic', 'Hospital'].map(display => ({ uuid: display, display, name: display }))

    it('are all offered until the device serves one', async () => {
      await expect(services.locationService.getAllByTag('Login Location')).rejects.toBe('Offline data not set up')
      // A stored network error replaces the general reason, so the login can tell why there are no
      // locations. It stays stored, yet no longer matters once locations are there.
      services.offlineService.setItem('networkError', 'The server cannot be reached')
      await expect(services.locationService.getAllByTag('Login Location')).rejects.toBe('The server cannot be reached')
      await store.insertReferenceData('LoginLocations', { results: [clinic, hospital] }, null)
      const offered = async () =>
        (await services.locationService.getAllByTag('Login Location')).data.results.map(({ uuid }) => uuid)
      expect(await offered()).toEqual(['Clinic', 'Hospital'])
      // The location of the last login narrows the offer to itself. Its name is taken from the
      // stored list by uuid, as the outdated display must not appear.
      services.offlineService.setItem('LoginInformation', { currentLocation: { ...clinic, display: 'Old name' } })
      expect((await services.locationService.getAllByTag('Login Location')).data.results).toMatchObject([clinic])
      // A location that the list no longer has cannot narrow it, and is put in front of the full
      // list.
      services.offlineService.setItem('LoginInformation', { currentLocation: { uuid: 'Given up' } })
      expect(await offered()).toEqual(['Given up', 'Clinic', 'Hospital'])
      // With several locations allowed the last login is left out of account, although it is still
      // stored.
      services.offlineService.setItem('allowMultipleLoginLocation', true)
      expect(await offered()).toEqual(['Clinic', 'Hospital'])
    })

    it('are found by the login', async () => {
      await store.insertReferenceData('LoginLocations', { results: [clinic, hospital] }, null)
      // The cookie gives no more than the uuid; the name has to come from the stored locations.
      services.$zanvikCookieStore.put('zanvik.user.location', { uuid: 'Hospital' })
      expect(await services.locationService.getLoggedInLocation()).toMatchObject({ name: 'Hospital' })
      services.$zanvikCookieStore.remove('zanvik.user.location')
      await expect(services.locationService.getLoggedInLocation()).rejects.toThrow('logged in')
      await expect(services.locationService.getByUuid('Ward')).rejects.toThrow()
      // Even for a location that is stored, the answer is an empty object and not a failure.
      expect(await services.locationService.getVisitLocation('Hospital')).toEqual({})
    })
  })

  it('reads configuration files by their names', async () => {
    const load = async (url: string) => (await services.loadConfigService.loadConfig(url, 'clinical')).data
    // Before anything is stored for the module, a file reads as an empty object.
    expect(await load('https://h/clinical/dashboard.json')).toEqual({})
    await store.insertConfig('clinical', { 'dashboard.json': { a: 1 } }, null)
    // The last part of the address is the key. Once the module is stored, a file that it lacks is
    // `undefined`, no longer an empty object.
    expect([await load('https://h/clinical/dashboard.json'), await load('https://h/clinical/app.json')]).toEqual([
      { a: 1 },
      undefined,
    ])
  })

  it('reads each configuration once, and answers all that were asked for', async () => {
    await store.insertReferenceData('Genders', { F: 'Female' }, null)
    // Both calls start before either has finished, so the second meets a `genderMap` that is still
    // being read.
    const [first] = await Promise.all([
      services.configurationService.getConfigurations(['genderMap']),
      services.configurationService.getConfigurations(['genderMap', 'radiologyObservationConfig']),
    ])
    // Changes the stored value after it was read. A second read would show up below as an empty
    // `genderMap`.
    await store.insertReferenceData('Genders', {}, null)
    // The callers share one object, which grows with what is asked for, so an earlier answer also
    // shows later configurations. `toEqual` passes over undefined properties, so the two below
    // just say that no value is there.
    expect(await services.configurationService.getConfigurations(['patientConfig'])).toBe(first)
    expect(first).toEqual({
      genderMap: { F: 'Female' },
      radiologyObservationConfig: undefined,
      patientConfig: undefined,
    })
  })

  it('completes an encounter without saving it, and computes nothing', async () => {
    // Built without a promise. The observation comes in without a uuid and must leave with one.
    const draft = services.encounterService.buildEncounter({
      patientUuid: 'p',
      observations: [{ concept: { uuid: 'pulse', name: 'Pulse' }, value: 72 }],
    })
    expect(draft).toMatchObject({
      providers: expect.any(Array),
      observations: [{ uuid: expect.any(String), value: 72 }],
    })
    expect(await store.getEncountersByPatientUuid('p')).toEqual([])
    const data = { encounterModifierObservations: draft.observations ?? [] }
    // The data come back unchanged in an answer of the usual form, so a caller can go on as if
    // something had been computed.
    expect(await services.conceptSetService.getComputedValue(data)).toEqual({ data })
  })

  it('writes a day as the platform expects it', () => {
    // Can be taken off its object because it is an arrow function held in a field and keeps its
    // `this`.
    const { getDateWithoutTime } = services.DateTimeFormatter
    // Month 2 is March, so the tablet writes 03-05-2026 and the browser app 2026-03-05. Without a
    // date the answer is `null`, not today.
    expect([getDateWithoutTime(new Date(2026, 2, 5)), getDateWithoutTime()]).toEqual([
      isTablet ? '03-05-2026' : '2026-03-05',
      null,
    ])
  })

  it('answers what only the server knows in the empty forms that the screens read', async () => {
    const {
      encounterService: encounters,
      observationsService: observations,
      diagnosisService: diagnoses,
      treatmentService: treatment,
    } = services
    const {
      conceptSetService,
      diseaseTemplateService: diseases,
      patientService: patients,
      visitService: visits,
    } = services
    // Each entry pairs an empty form with the calls that must answer in it. The forms are not
    // interchangeable: a screen that goes through `results` needs a list there, and some callers
    // expect a bare array. The calls start while the table is being built.
    const answers = [
      {
        empty: { data: { results: [] } },
        of: [
          encounters.findByEncounterUuid('e'),
          encounters.getEncountersForEncounterType('p', 't'),
          encounters.getDigitized('p'),
          encounters.delete('e', 'mistake'),
          encounters.search('v'),
          encounters.discharge({ patientUuid: 'p' }),
          observations.getByUuid('o'),
          observations.fetchForEncounter('e', []),
          observations.fetchForPatientProgram('p', []),
          observations.getObsRelationship('o'),
          observations.getObsInFlowSheet('p', 'Vitals'),
          conceptSetService.getObsTemplatesForProgram('p'),
        ],
      },
      {
        empty: { data: { results: {} } },
        of: [
          visits.getVisit('v'),
          visits.endVisit('v'),
          visits.createVisit({}),
          visits.updateVisit('v', {}),
          visits.getVisitType(),
        ],
      },
      {
        empty: { data: {} },
        of: [
          diagnoses.getAllFor('fev'),
          diagnoses.deleteDiagnosis('o'),
          diagnoses.getDiagnosisConceptSet(),
          diagnoses.getPastAndCurrentDiagnoses('p', 'e'),
          treatment.voidDrugOrder({ uuid: 'o' }),
          diseases.getLatestDiseaseTemplates('p', []),
          diseases.getAllDiseaseTemplateObs('p', 'Diabetes'),
          patients.getRelationships('p'),
        ],
      },
      { empty: { data: [] }, of: [patients.findPatients({})] },
      {
        empty: [],
        of: [
          treatment.getActiveDrugOrders('p'),
          treatment.getPrescribedDrugOrders('p'),
          treatment.getAllDrugOrdersFor('p'),
        ],
      },
    ]
    // The form is repeated once for each call, so a difference shows by its position which call
    // has strayed.
    for (const { empty, of } of answers) expect(await Promise.all<unknown>(of)).toEqual(of.map(() => empty))
    // Ending a visit, deleting an encounter and the like were among the calls, and none of them
    // may leave something to be sent.
    expect(await services.eventQueue.getCount()).toBe(0)
  })

  it('answers the settings for prescribing and the languages, and nothing before they are downloaded', async () => {
    const { localeService, treatmentService } = services
    // The three answers differ in shape: the concept of the non-coded drug comes bare, the other
    // two under `data`, and those may be missing altogether.
    const read = async () => [
      (await treatmentService.getConfig())?.data,
      await treatmentService.getNonCodedDrugConcept(),
      (await localeService.allowedLocalesList())?.data,
    ]
    expect(await read()).toEqual([undefined, undefined, undefined])
    // The order of the keys must match that in `read`, since the values are compared by position.
    // The languages stay one string and are not split.
    const stored = { DrugOrderConfig: { routes: [] }, NonCodedDrugConcept: 'other-medicine', LocaleList: 'en, fr' }
    for (const [key, data] of Object.entries(stored)) await store.insertReferenceData(key, data, null)
    expect(await read()).toEqual(Object.values(stored))
  })
})
