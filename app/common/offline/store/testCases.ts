/*
 * Describes what a patient store must do as a table of named cases, so that more than one
 * implementation can be held to the same behaviour. A runner passes each case a store, an `expect`
 * and the database that is current at the start, so nothing here depends on a test library. A case
 * writes through the store's methods, then reads back by uuid, by search or by list, and compares.
 * Steps build on what earlier ones left behind, so writes are awaited one by one and their order
 * matters. Some cases switch to another patient database with `initSchema` and `init`, to tell
 * what belongs to one database from what all of them share.
 */
import type { PatientRecord } from '../../records/patient'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../records/patientSearch'
import {
  aConcept,
  anAttribute,
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
  aVisit,
  identifierTypes,
} from '../../records/testRecords'
import { generateUuid } from '../../util/uuid'
import type { Database, GroupedWrite, LocalStore } from './localStore'

/** One of the store's faces with its patient search. */
export interface StoreUnderTest extends LocalStore {
  /**
   * The cases use the search to see what still finds a patient after an edit, a refusal or a
   * deletion, which a read by uuid cannot show.
   */
  search(parameters: PatientSearchParameters): Promise<PatientSearchAnswer>
}

/**
 * `toEqual` compares a whole value. `toMatchObject` lets further fields pass, for records that
 * hold something a case cannot foretell, such as the time of writing.
 */
interface Matchers {
  toEqual(expected: unknown): void
  toMatchObject(expected: object): void
}

/**
 * What `rejects` gives is a promise and has to be awaited, or the case would go on to its next
 * step before the refusal is checked.
 */
type Expect = (value: unknown) => Matchers & { readonly rejects: { toMatchObject(expected: object): Promise<void> } }

/** What both faces of the store must do, each case on a new patient database that is the current one. */
export const storeCases: Readonly<
  Record<string, (store: StoreUnderTest, expect: Expect, database: Database) => Promise<void>>
> = {
  'keeps a patient with all that came with it': async (store, expect) => {
    const patient = aPatient({ phone: '98765' })
    // The empty list of relationships has to come back as an empty list. `forShell` falls back to
    // the relationships from before if there are none at all, but an empty list counts as given.
    const profile = { patient, image: 'aGVsbG8=', relationships: [] }
    // Creating answers the profile under `data`, while reading gives it bare.
    expect(await store.createPatient(profile)).toEqual({ data: profile })
    expect(await store.getPatientByUuid(patient.uuid)).toEqual(profile)
    // A uuid that the store does not know resolves to undefined and does not reject.
    expect(await store.getPatientByUuid(generateUuid())).toEqual(undefined)
    expect(await store.deletePatientData(patient.uuid)).toEqual({})
    expect(await store.getPatientByUuid(patient.uuid)).toEqual(undefined)
    expect((await store.search({ q: '' })).data.pageOfResults).toEqual([])
  },

  'gives identifiers as the server takes them': async (store, expect) => {
    // Each identifier is stored with its whole source object, which the read for the server has to
    // take apart into a uuid and a prefix.
    const source = { uuid: generateUuid(), prefix: 'ZAN' }
    const plain = aPatient()
    const identifiers = plain.identifiers?.map(identifier => ({ ...identifier, selectedIdentifierSource: source }))
    await store.createPatient({ patient: { ...plain, identifiers } })
    const { uuid, identifier } = plain.identifiers?.[0] ?? {}
    const inPushShape = {
      uuid,
      identifier,
      identifierType: identifierTypes.patientId.uuid,
      identifierSourceUuid: source.uuid,
    }
    // This read gives another shape than `getPatientByUuid`: the identifier's type becomes its
    // bare uuid, and the chosen source becomes `identifierSourceUuid` and `identifierPrefix`.
    const profile = await store.getPatientByUuidForPost(plain.uuid)
    expect(profile?.patient.identifiers).toEqual([
      { ...inPushShape, identifierPrefix: 'ZAN', preferred: true, voided: false },
    ])
  },

  'refuses an identifier that another patient has, and keeps what was there': async (store, expect) => {
    const [first, edited] = [aPatient({ identifier: 'ZAN1' }), aPatient({ identifier: 'ZAN2', givenName: 'Before' })]
    // The first patient is written twice on purpose. A number that the same uuid already holds is
    // no clash, so saving her again must pass.
    for (const patient of [first, edited, first]) await store.createPatient({ patient })
    // This has the uuid of `edited`, so it is an edit of her record that reaches for the number of
    // the first patient.
    const taken = aPatient({ uuid: edited.uuid, identifier: 'ZAN1', givenName: 'After' })
    const message = 'Patient failed to validate with reason: Identifier ZAN1 is already in use by another patient'
    await expect(store.createPatient({ patient: taken })).rejects.toMatchObject({
      code: 201,
      message,
      isOfflineApp: true,
    })
    // The refused edit must leave no trace: the record still has its old name and number, and the
    // search below still finds both together, whatever their case.
    expect(await store.getPatientByUuid(edited.uuid)).toEqual({ patient: edited })
    expect((await store.search({ q: 'before zan2' })).data.pageOfResults.length).toEqual(1)
  },

  'lets go of a voided patient and of voided or changed values': async (store, expect) => {
    await store.insertReferenceData('PersonAttributeType', { results: Object.values(attributeTypes) }, null)
    // An attribute without a value and one whose type is not among the reference data must not
    // keep the patient from being stored.
    const attributes = [
      anAttribute('phone', '111'),
      anAttribute('fatherName', null),
      { ...anAttribute('phone', '333'), attributeType: { uuid: 'unknown' } },
    ]
    const patient = aPatient({ identifier: 'ZAN1', nationalId: '44-1', attributes })
    const byPhone = async (customAttribute: string) =>
      (await store.search({ customAttribute, patientAttributes: ['phoneNumber'] })).data.pageOfResults.map(
        ({ uuid }) => uuid,
      )
    await store.createPatient({ patient })
    expect(await byPhone('111')).toEqual([patient.uuid])
    const [primary, other] = patient.identifiers ?? []
    const voided = attributes.map(attribute => ({ ...attribute, voided: true }))
    // The first identifier stays as it was, the second is voided and so are all attributes. The
    // patient herself remains, but neither the phone number nor 44-1 may find her any more.
    const changed = {
      ...patient,
      identifiers: [{ ...primary }, { ...other, voided: true }],
      person: { ...patient.person, attributes: voided },
    }
    await store.createPatient({ patient: changed })
    expect(await byPhone('111')).toEqual([])
    expect((await store.search({ identifier: '44-1' })).data.pageOfResults).toEqual([])

    // Voiding the patient removes her and frees ZAN1. If the number were still held, creating the
    // heir below would be rejected as in the case before.
    await store.createPatient({ patient: { ...changed, voided: true } })
    expect(await store.getPatientByUuid(patient.uuid)).toEqual(undefined)
    const heir = aPatient({ identifier: 'ZAN1' })
    await store.createPatient({ patient: heir })
    expect((await store.search({ q: 'ZAN1' })).data.pageOfResults.map(({ uuid }) => uuid)).toEqual([heir.uuid])
  },

  'carries attributes over when their types change places': async (store, expect) => {
    const { phone, fatherName, education } = attributeTypes
    const patient = aPatient({
      phone: '98765',
      attributes: [anAttribute('education', { display: 'Secondary', uuid: 'x' })],
    })
    // The search answers the custom attributes as JSON text, so they are parsed before they are
    // compared by name.
    const shown = async () => JSON.parse((await store.search({ q: '' })).data.pageOfResults[0]?.customAttribute ?? '')
    await store.insertReferenceData('PersonAttributeType', { results: [phone, fatherName, education] }, null)
    await store.createPatient({ patient })
    expect(await shown()).toEqual({ phoneNumber: '98765', education: 'Secondary' })
    // Now education moves from place 0 to 2's former neighbours' front: the list goes from phone,
    // fatherName, education to education, phone, fatherName. Anything stored by place has to move
    // along, or the phone number would appear under another name.
    await store.insertReferenceData('PersonAttributeType', { results: [education, phone, fatherName] }, null)
    expect(await shown()).toEqual({ phoneNumber: '98765', education: 'Secondary' })
    // Without its type the phone number is no longer shown, but it must not be lost.
    await store.insertReferenceData('PersonAttributeType', { results: [education, fatherName] }, null)
    expect(await shown()).toEqual({ education: 'Secondary' })
    // The type is back and so is the number, although the patient has not been written again since
    // the start of the case.
    await store.insertReferenceData('PersonAttributeType', { results: [fatherName, education, phone] }, null)
    expect(await shown()).toEqual({ phoneNumber: '98765', education: 'Secondary' })
    // An attribute type's id is its place in the list sent last, counted from 0. Both sides are in
    // sorted order, because the order of the answer is left open.
    expect(
      (await store.getAttributeTypes())
        .map(({ attributeTypeId, attributeName }) => [attributeTypeId, attributeName])
        .sort(),
    ).toEqual([
      [0, 'fatherName'],
      [1, 'education'],
      [2, 'phoneNumber'],
    ])
  },

  'keeps an encounter with a row for each observation that it holds now': async (store, expect) => {
    const patientUuid = generateUuid()
    const visitUuid = generateUuid()
    const [pulse, weight] = [anObservation('Pulse', 72), anObservation('Weight', 61)]
    // The empty list of providers must come back empty, so the placeholder that
    // `encounterForShell` adds for a shell has to be taken off again on reading.
    const encounter = anEncounter({ patientUuid, visitUuid, providers: [], observations: [pulse, weight] })
    await store.insertVisitData({ ...aVisit({ uuid: visitUuid }), patient: { uuid: patientUuid } })
    expect(await store.createEncounter(encounter)).toEqual({ data: encounter })
    expect(await store.getEncounterByEncounterUuid(encounter.encounterUuid)).toEqual({ encounter })
    expect(await store.getEncountersByPatientUuid(patientUuid)).toEqual([{ encounter }])
    const { observations: _, ...rest } = encounter
    // The match is partial: all fields but the observations must be there, and an answer that
    // holds observations as well is accepted.
    expect(await store.getEncountersByPatientUuid(patientUuid, { withoutObservations: true })).toMatchObject([
      { encounter: rest },
    ])
    // This replaces the encounter under the same uuid. Pulse is now voided, Weight is no longer in
    // the list and Height is new, so of the three Height alone can still be found.
    const later = anEncounter({
      ...encounter,
      observations: [{ ...pulse, voided: true }, anObservation('Height', 170)],
    })
    await store.insertEncounterData(later)
    const findable = async () =>
      (await store.getObservationsForVisit(visitUuid)).map(({ observation }) => observation.concept.name)
    expect(await findable()).toEqual(['Height'])
    // The good observation stands before the one without a uuid. A store that writes them one by
    // one must therefore undo or avoid the first write when it refuses the encounter.
    const halfGood = [weight, { ...pulse, uuid: undefined }]
    for (const odd of [{ encounterType: undefined }, { observations: halfGood }]) {
      await expect(store.createEncounter({ ...encounter, ...odd })).rejects.toMatchObject({ code: 'refused' })
    }
    expect(await findable()).toEqual(['Height'])
    expect(await store.getEncounterByEncounterUuid(encounter.encounterUuid)).toEqual({ encounter: later })
    // This takes away the observations that can be found for the visit. The case does not ask what
    // becomes of the encounter itself.
    await store.deleteObsByEncounterUuid(encounter.encounterUuid)
    expect(await findable()).toEqual([])
  },

  'finds the encounter under way, encounters of visits and observations of concepts': async (store, expect) => {
    const [patientUuid, visitUuid, provider] = [generateUuid(), generateUuid(), { uuid: generateUuid() }]
    const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
    const common = { patientUuid, providers: [provider] }
    const active = anEncounter({
      ...common,
      encounterDateTime: minutesAgo(20),
      visitUuid,
      observations: [anObservation('Pulse', 70)],
    })
    // Each of these misses the encounter under way by one thing: the first is 90 minutes old in a
    // session of 60, the second has a type that merely contains the one asked for, and the third
    // has another provider.
    const others = [
      anEncounter({
        ...common,
        encounterDateTime: minutesAgo(90),
        visitUuid,
        observations: [anObservation('Weight', 61)],
      }),
      anEncounter({
        ...common,
        encounterDateTime: minutesAgo(1),
        encounterType: 'Follow-up consultation',
        observations: [anObservation('Pulse', 80)],
      }),
      anEncounter({ ...common, encounterDateTime: minutesAgo(1), providers: [{ uuid: generateUuid() }] }),
    ]
    for (const encounter of [...others, active]) await store.insertEncounterData(encounter)
    await store.insertReferenceData('encounterSessionDuration', 60, null)
    await store.insertReferenceData('DefaultEncounterType', 'consultation', null)
    // One of the two provider uuids belongs to no encounter, which must not keep the other from
    // matching.
    const query = { patientUuid, providerUuids: [provider.uuid, generateUuid()] }
    expect(await store.getActiveEncounter(query)).toEqual({ encounter: active })
    expect(await store.getActiveEncounter({ ...query, providerUuids: [generateUuid()] })).toEqual(undefined)
    // At 10 minutes old this one also fits the query, so it has to win over the one from 20
    // minutes ago.
    const newer = anEncounter({ ...common, encounterDateTime: minutesAgo(10) })
    await store.insertEncounterData(newer)
    expect(await store.getActiveEncounter(query)).toEqual({ encounter: newer })
    await store.insertEncounterData({ ...newer, encounterType: 'Follow-up consultation' })
    // The encounters of the visit come newest first, the one from 20 minutes ago before the one
    // from 90, and the length of a session plays no part.
    expect(await store.getPrescribedAndActiveDrugOrders({ patientUuid, visitUuids: [visitUuid] })).toEqual([
      { encounter: active },
      { encounter: others[0] },
    ])
    const pulsesOutsideVisits = async () =>
      (await store.getObservationsFor({ patientUuid, conceptNames: ['Pulse'], visitUuids: [] })).map(
        ({ observation }) => observation.value,
      )
    // The visit itself is not stored yet, so the pulse of 70 counts as outside visits although its
    // encounter names one. The newest comes first: 80 is a minute old, 70 is 20 minutes old.
    expect(await pulsesOutsideVisits()).toEqual([80, 70])
    // Once the visit is known, the pulse of 70 belongs to it and drops out without its encounter
    // being written again.
    await store.insertVisitData(aVisit({ uuid: visitUuid, patient: { uuid: patientUuid } }))
    expect(await pulsesOutsideVisits()).toEqual([80])
  },

  'keeps visits, the newest first, and lab results': async (store, expect) => {
    const patient = { uuid: generateUuid() }
    // 09:00 at +05:30 is 03:30 UTC, which is before 05:00 UTC, although as text it sorts after it.
    // Visits must be ordered by their moment, not by their text.
    const first = aVisit({ patient, startDatetime: '2026-12-01T09:00:00.000+0530' })
    const last = aVisit({ patient, startDatetime: '2026-12-01T05:00:00.000Z' })
    for (const visit of [last, first]) await store.insertVisitData(visit)
    expect(await store.getVisitByUuid(first.uuid)).toEqual({ visitJson: first })
    expect((await store.getVisitsByPatientUuid(patient.uuid)).length).toEqual(2)
    // With a limit of 1 the newest visit remains, and the list gives its uuid and start rather
    // than the whole visit.
    expect(await store.getVisitsByPatientUuid(patient.uuid, 1)).toEqual([
      { uuid: last.uuid, startDatetime: '2026-12-01T05:00:00.000Z' },
    ])
    const details = await store.getVisitDetailsByPatientUuid(patient.uuid)
    // A store may give the details as JSON text or as objects, and both are accepted here.
    expect(details.map(visit => (typeof visit === 'string' ? JSON.parse(visit) : visit))).toEqual([last, first])
    const results = { results: [{ testName: 'Haemoglobin' }], tabularResult: { dates: [], orders: [], values: [] } }
    expect(await store.insertLabOrderResults(patient.uuid, results)).toEqual({
      patientUuid: patient.uuid,
      labOrderResults: results,
    })
    expect(await store.getLabOrderResultsForPatient(patient.uuid)).toEqual({ results })
  },

  'renews a concept in the sets that hold it, also in one that holds itself': async (store, expect) => {
    const name = (part: string) => `${part} ${generateUuid()}`
    const pulse = aConcept(name('Pulse'))
    const vitals = aConcept(name('Vitals'), { setMembers: [pulse] })
    const all = aConcept(name('All'))
    // The set is a member of itself, so a walk up through the parents that does not remember where
    // it has been would never end.
    const itself = { ...all, setMembers: [vitals, all] }
    for (const concept of [vitals, itself]) await store.insertConceptAndUpdateHierarchy({ results: [concept] })
    const renewed = { ...pulse, units: '/min' }
    await store.insertConceptAndUpdateHierarchy({ results: [renewed] })
    expect((await store.getConcept(vitals.uuid))?.data.results[0]?.setMembers).toEqual([renewed])
    // The renewed concept must also reach the copy two levels down, inside the copy of Vitals that
    // All holds.
    expect((await store.getConceptByName(all.name.name))?.data.results[0]?.setMembers?.[0]?.setMembers).toEqual([
      renewed,
    ])
    // These are the direct parents, so All is not among them, while the hierarchy below goes on to
    // the top and names All once.
    expect((await store.getConcept(pulse.uuid))?.parents).toEqual({
      parentConcepts: [{ conceptName: vitals.name.name, uuid: vitals.uuid }],
    })
    expect(await store.getAllParentsInHierarchy(pulse.name.name)).toEqual([
      pulse.name.name,
      vitals.name.name,
      all.name.name,
    ])
    expect(await store.getAllParentsInHierarchy(name('Nothing'))).toEqual([])
  },

  'names all sets above concepts, each once, and the concepts that it lacks': async (store, expect) => {
    const nowhere = generateUuid()
    const [pulse, weight] = [aConcept(generateUuid()), aConcept(generateUuid())]
    // Weight is in both sets and both are in `all`, so there are two ways up from it, and yet each
    // name may be given just once.
    const vitals = aConcept(generateUuid(), { setMembers: [pulse, weight] })
    const growth = aConcept(generateUuid(), { setMembers: [weight] })
    const all = aConcept(generateUuid())
    const itself = { ...all, setMembers: [vitals, growth, all] }
    for (const concept of [vitals, growth, itself]) await store.insertConceptAndUpdateHierarchy({ results: [concept] })
    const names = [pulse, weight, vitals, growth, all].map(({ name }) => name.name)
    const { searched, unknown } = await store.getWithSets([pulse.name.name, nowhere, weight.name.name])
    // `searched` includes the name that the store lacks, which `unknown` then gives by itself. The
    // names are sorted on both sides, as their order is left open.
    expect([[...searched].sort(), unknown]).toEqual([[...names, nowhere].sort(), [nowhere]])
  },

  'answers the newest of several concepts of one name, of which a hospital has replaced the others': async (
    store,
    expect,
  ) => {
    const name = generateUuid()
    const [old, next, retired] = [aConcept(name), aConcept(name), aConcept(name, { retired: true })]
    // Writing `old` again after `next` must not make it the newest, and the retired concept is
    // passed over although it is written last. That leaves `next`.
    for (const concept of [old, next, old, retired]) await store.insertConceptAndUpdateHierarchy({ results: [concept] })
    expect((await store.getConceptByName(name))?.uuid).toEqual(next.uuid)
  },

  'renews a concept in a set that holds it by several ways': async (store, expect) => {
    const pulse = aConcept(generateUuid())
    const sets = [1, 2].map(() => aConcept(generateUuid(), { setMembers: [pulse] }))
    // This set holds the concept directly and through two further sets, so its record has three
    // copies to renew.
    const all = aConcept(generateUuid(), { setMembers: [pulse, ...sets] })
    for (const concept of [all, ...sets]) await store.insertConceptAndUpdateHierarchy({ results: [concept] })
    const renewed = { ...pulse, units: '/min' }
    await store.insertConceptAndUpdateHierarchy({ results: [renewed] })
    // The first member is the concept itself and has no members, so it stands for itself. The
    // other two give their first member, which makes three copies in all.
    const copies = (await store.getConcept(all.uuid))?.data.results[0]?.setMembers?.map(
      member => member.setMembers?.[0] ?? member,
    )
    expect(copies).toEqual([renewed, renewed, renewed])
  },

  'refuses records that lack what it must know, so that a download can go on without them': async (store, expect) => {
    const patient = aPatient()
    // Sets a field to null while keeping the record's type, so that a broken record can be passed
    // where a good one is expected.
    const without = <T extends object>(record: T, field: keyof T): T => ({ ...record, [field]: null })
    const odd: readonly GroupedWrite[] = [
      { operation: 'createPatient', args: [{ patient: without(patient, 'person') }] },
      { operation: 'createPatient', args: [{ patient: { ...patient, person: without(patient.person, 'auditInfo') } }] },
      {
        operation: 'createPatient',
        args: [
          { patient: { ...patient, identifiers: patient.identifiers?.map(one => without(one, 'identifierType')) } },
        ],
      },
      { operation: 'insertEncounterData', args: [anEncounter({ encounterDateTime: 'yesterday' })] },
      { operation: 'insertVisitData', args: [without(aVisit(), 'patient')] },
      { operation: 'insertConceptAndUpdateHierarchy', args: [{ results: [without(aConcept('Pulse'), 'name')] }] },
      { operation: 'insertAddressHierarchy', args: [{ uuid: 'nowhere' }] },
    ]
    // Each write is a group of its own, since a group stops at its first refusal and the writes
    // after it would go untested.
    for (const write of odd) await expect(store.writeGroup([write])).rejects.toMatchObject({ code: 'refused' })
    // The first three writes were all for this uuid, and none of them may have left a record
    // behind.
    expect(await store.getPatientByUuid(patient.uuid)).toEqual(undefined)
  },

  'keeps configuration, forms and reference data for all patient databases': async (store, expect) => {
    const form = { uuid: generateUuid(), name: 'First visit', version: '2', resources: [{ value: '{}' }] }
    await store.insertForm(form)
    const bundle = { key: 'home', value: { 'app.json': { id: 'home' } }, etag: '"1"' }
    expect(await store.insertConfig('home', bundle.value, bundle.etag)).toEqual(bundle)
    await store.insertReferenceData('LocaleList', 'en, fr', null)
    await store.insertReferenceData('RelationshipTypeMap', '', null)
    const locations = [
      { uuid: generateUuid(), display: 'OPD' },
      { uuid: 'synced', display: 'Ward 7' },
    ]
    await store.insertReferenceData('LoginLocations', { results: locations }, null)
    // From here on a new patient database is current, and everything written above must still be
    // found.
    store.init(await store.initSchema(generateUuid()))
    expect(await store.getFormByUuid(form.uuid)).toEqual(form)
    // The forms are shared between databases, so the list may hold others and this one is picked
    // by its uuid. The list leaves out the resources.
    expect((await store.getAllForms()).find(({ uuid }) => uuid === form.uuid)).toEqual({
      uuid: form.uuid,
      name: 'First visit',
      version: '2',
    })
    expect(await store.getConfig('home')).toEqual(bundle)
    expect(await store.getConfig('nothing')).toEqual(undefined)
    expect(await store.getReferenceData('LocaleList')).toEqual({ key: 'LocaleList', data: 'en, fr', etag: null })
    expect((await store.getReferenceData('RelationshipTypeMap'))?.data).toEqual('')
    // Reading the list adds `isSynced` to each location, while a single location below comes as it
    // was stored.
    const marked = (await store.getReferenceData<{ results: unknown }>('LoginLocations'))?.data.results
    expect(marked).toEqual([
      { ...locations[0], isSynced: false },
      { ...locations[1], isSynced: true },
    ])
    expect(await store.getLocationByUuid('synced')).toEqual(locations[1])
    // An unknown location rejects, unlike an unknown configuration, which is answered with
    // undefined.
    await expect(store.getLocationByUuid(generateUuid())).rejects.toMatchObject({ code: 'failed' })
  },

  'finds places by what was typed, with the places above them': async (store, expect) => {
    const level = (levelId: number, addressField: string) => ({
      levelId,
      addressField,
      name: addressField,
      uuid: addressField,
      required: false,
    })
    const entry = (id: number, name: string, parentId: number | null, addressHierarchyLevel: object) => ({
      addressHierarchyEntryId: id,
      name,
      parentId,
      addressHierarchyLevel,
      uuid: `place ${id}`,
      userGeneratedId: null,
    })
    const [district, village] = [level(1, 'COUNTY_DISTRICT'), level(2, 'CITY_VILLAGE')]
    const places = [
      entry(1, 'North', null, district),
      entry(2, 'South', null, district),
      entry(3, 'Rampur (Old)', 1, village),
      entry(4, 'Émpur', 2, village),
      entry(5, 'Purnia', 2, village),
    ]
    for (const place of places) await store.insertAddressHierarchy(place)
    const search = async (searchString: string, parentUuid?: string, limit = 20, addressField = 'cityVillage') =>
      (await store.searchAddress({ addressField, searchString, parentUuid, limit })).data
    const names = async (...query: Parameters<typeof search>) => (await search(...query)).map(({ name }) => name)
    const place = (id: number, name: string) => ({ uuid: `place ${id}`, name, userGeneratedId: null })
    // The parenthesis arrives escaped with a backslash and must match the plain one in the name.
    // Upper and lower case make no difference, and the place above comes along as `parent`.
    expect(await search('pur \\(o')).toEqual([{ ...place(3, 'Rampur (Old)'), parent: place(1, 'North') }])
    // Case is ignored for letters with accents too, but the accent itself counts, so Rampur is not
    // found.
    expect(await names('éMP')).toEqual(['Émpur'])
    // Rampur also contains the text but lies under place 1. Purnia, which starts with it, comes
    // before Émpur although it was written later.
    expect(await names('pur', 'place 2')).toEqual(['Purnia', 'Émpur'])
    // The limit cuts the list after it has been put in order, so the first of the three matches
    // remains.
    expect(await names('pur', undefined, 1)).toEqual(['Purnia'])
    // A dot stands for itself, or `r.m` would find Rampur. A lone bracket, an unknown parent and a
    // field without places find nothing instead of failing. These searches start together, which
    // is harmless as they only read.
    for (const nothing of [names('r.m'), names('['), names('pur', 'nowhere'), names('pur', undefined, 20, 'country')])
      expect(await nothing).toEqual([])
  },

  'keeps markers of patient data in each patient database, those of metadata once': async (store, expect) => {
    // The store sets the time of reading itself, so it is taken from the answer and checked below
    // to lie within a minute of now.
    const { lastReadTime } = await store.insertMarker('patient', null, ['202020'])
    await store.insertMarker('forms', 'event 1', null)
    expect(await store.getMarker('patient')).toEqual({
      markerName: 'patient',
      lastReadEventUuid: null,
      filters: ['202020'],
      lastReadTime,
    })
    expect(Math.abs(Date.now() - Date.parse(String(lastReadTime))) < 60_000).toEqual(true)
    store.init(await store.initSchema(generateUuid()))
    // The marker of patients stayed in the database from before, while that of forms is found from
    // the new one too.
    expect(await store.getMarker('patient')).toEqual(undefined)
    expect(await store.getMarker('forms')).toMatchObject({ lastReadEventUuid: 'event 1', filters: null })
  },

  'logs a failure once until it is sent': async (store, expect, database) => {
    const payload = { providers: [{ uuid: 'nurse' }], a: 1 }
    await store.insertLog('1', '/url', 500, { message: 'Oh' }, payload)
    // The same payload for the same address is refused although the log's uuid and the message
    // differ.
    await expect(store.insertLog('2', '/url', 500, 'again', payload)).rejects.toMatchObject({ code: 'refused' })
    await store.insertLog('3', '/url', 0, 'no payload')
    expect(await store.getErrorLogByUuid('1')).toMatchObject({
      failedRequestUrl: '/url',
      responseStatus: 500,
      stackTrace: { message: 'Oh' },
      provider: { uuid: 'nurse' },
    })
    // A failure without a payload is logged all the same. With a payload, the provider is the
    // first one that the payload names.
    expect(await store.getErrorLogByUuid('3')).toMatchObject({ requestPayload: '', provider: '' })
    expect(await store.getErrorLogByUuid('none')).toEqual({})
    store.init(await store.initSchema(generateUuid()))
    // Logs belong to one patient database, so the new one has none. The deletion below names the
    // first database while the new one is current.
    expect(await store.getAllLogs()).toEqual([])
    await store.deleteErrorFromErrorLog('1', database)
    store.init(database)
    // The first log is deleted and the second was refused, which leaves the third.
    expect((await store.getAllLogs()).map(({ uuid }) => uuid)).toEqual(['3'])
  },

  'writes a group in its order, in the database that is named, and stops at what is refused': async (
    store,
    expect,
    database,
  ) => {
    const [patient, taken] = [aPatient({ identifier: 'ZAN1' }), aPatient({ identifier: 'ZAN1' })]
    const object = { url: '/openmrs/ws/rest/v1/patient/1', category: 'patient', uuid: '1' }
    // Another database becomes current, so a group that ignored the database named with it would
    // write to the wrong place.
    store.init(await store.initSchema(generateUuid()))
    const note: GroupedWrite = { operation: 'postponeObject', args: [object] }
    const marker: GroupedWrite = { operation: 'insertMarker', args: ['patient', 'event 1', null] }
    const writing = (next: PatientRecord): GroupedWrite => ({ operation: 'createPatient', args: [{ patient: next }] })
    // The first patient passes and the second is refused for having the same number, so neither
    // the postponed object nor the marker after it may be written.
    await expect(store.writeGroup([writing(patient), writing(taken), note, marker], database)).rejects.toMatchObject({
      code: 201,
    })
    expect(await store.getPatientByUuid(taken.uuid, database)).toEqual(undefined)
    expect(await store.getPostponedObjects(database)).toEqual([])
    // The first patient is written once more, which passes whether or not the group that failed
    // has kept her.
    await store.writeGroup([writing(patient), note, marker], database)
    // Without a database named, this reads the current one, which the group must have left alone.
    expect(await store.getMarker('patient')).toEqual(undefined)
    store.init(database)
    expect(await store.getPatientByUuid(patient.uuid)).toEqual({ patient })
    expect(await store.getMarker('patient')).toMatchObject({ lastReadEventUuid: 'event 1' })
    expect(await store.getPostponedObjects()).toEqual([object])
    await store.forgetPostponedObject(object.url)
    expect(await store.getPostponedObjects()).toEqual([])
  },
}
