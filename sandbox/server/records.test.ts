// @vitest-environment node
import { beforeEach, describe, expect, it } from 'vitest'
import {
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
  identifierTypes as cast,
  people,
} from '../../app/common/records/testRecords'
import { conceptUuid } from './hospital/dictionary'
import { locationNamed } from './hospital/locations'
import { drugs } from './hospital/ordering/pharmacy'
import { identifierTypes } from './hospital/registry'
import { createServer, type SandboxServer } from './index'

/**
 * This prefix goes before the REST addresses below; the event feeds lie outside it and are asked
 * through readFeed.
 */
const V1 = '/openmrs/ws/rest/v1'
let server: SandboxServer
let headers: Record<string, string>

// Each test gets a server and a session of its own, so that what one test saves is not in the way
// of the next. With 60 patients and 8 to a file, the people of one area should need more than one
// file, which the first test relies on.
beforeEach(() => {
  server = createServer({ patients: 60, patientsPerFile: 8 })
  headers = { Cookie: server.signIn('doctor') }
})

// biome-ignore lint/suspicious/noExplicitAny: answers are read as a client reads them
async function ask(path: string, body?: unknown): Promise<{ status: number; data: any }> {
  // The request goes straight to the app in this process, with no port opened. A body turns it
  // into a POST; without one it stays a GET.
  const answer = await server.app.request(path, {
    headers,
    ...(body ? { method: 'POST', body: JSON.stringify(body) } : {}),
  })
  // An answer may have no text, and JSON.parse would throw on that. It is read as an empty object,
  // so that a test can still look at the status.
  return { status: answer.status, data: JSON.parse((await answer.text()) || '{}') }
}

/** Reads a feed to its end, as a device does, from the event that it read last. */
async function readFeed(feed: string, lastRead?: string, filters: string[] = []) {
  // The filterBy parameter is repeated for each filter. The uuid is left out when nothing has been
  // read yet, because URLSearchParams would otherwise send the word undefined.
  const query = new URLSearchParams([
    ...filters.map(filter => ['filterBy', filter]),
    ...(lastRead ? [['uuid', lastRead]] : []),
  ])
  const { data } = await ask(`/event-log-service/rest/eventlog/${feed}?${query}`)
  return (data.events ?? []) as { uuid: string; category: string; object: string }[]
}

it('hands a new device the people of its own area, in files and then by events', async () => {
  const clinic = locationNamed('Village Clinic')
  // The markers of the clinic are used twice: to ask for the names of the patient files and,
  // further down, to filter the patient events. Both ways have to agree on who belongs to the
  // area.
  const { data: markers } = await ask(`${V1}/eventlog/filter/markers/any/null/${clinic?.uuid}`)
  expect(markers.patient).toHaveLength(1)

  const names: string[] = (await ask(`${V1}/vellico/patientfiles?filter=${markers.patient[0]}`)).data
  const files = await Promise.all(names.map(name => ask(`${V1}/vellico/patient?filename=${encodeURIComponent(name)}`)))
  const villages = files.flatMap(({ data }) =>
    data.patients.map((patient: typeof people.meena) => patient.person.addresses?.[0]?.countyDistrict),
  )
  // More than one file is needed for the test to show that the parts are put together. Comparing
  // sets shows both that nobody from another village came along and that the village itself is
  // there.
  expect(files.length).toBeGreaterThan(1)
  expect(new Set(villages)).toEqual(new Set(['Kafalpani']))

  // The last file names the event at which it was made. Reading on from there gives nothing as
  // long as nobody has been saved, so files and events neither overlap nor leave a gap.
  const last = files.at(-1)?.data.lastReadEventUuid
  expect(await readFeed('events/patient', last, markers.patient)).toEqual([])
  // Two patients are saved, but one event gets through the filter: that of Meera. The empty rest
  // shows that the save of Meena was held back from this area.
  await ask(`${V1}/zanvikcore/patientprofile/${people.meera.uuid}`, { patient: people.meera })
  await ask(`${V1}/zanvikcore/patientprofile/${people.meena.uuid}`, { patient: people.meena })
  const [event, ...others] = await readFeed('events/patient', last, markers.patient)
  expect(others).toEqual([])
  expect((await ask(event?.object ?? '')).data).toMatchObject({
    uuid: people.meera.uuid,
    person: { preferredName: { familyName: 'Kunwar' } },
  })
})

it('has every address that an event names', async () => {
  for (const feed of ['events/encounter', 'concepts', 'forms', 'getAddressHierarchyEvents']) {
    const answers = await Promise.all((await readFeed(feed)).map(({ object }) => ask(object)))
    // Comparing the failed answers with an empty list, instead of counting them, prints the faulty
    // ones when the test fails. The check of the length keeps an empty feed from passing
    // unnoticed.
    expect(answers.filter(({ status }) => status !== 200)).toEqual([])
    expect(answers.length, feed).toBeGreaterThan(0)
  }
})

describe('a patient who arrives', () => {
  const source = identifierTypes[0]?.identifierSources[0]
  const nationalId = { identifierType: cast.nationalId.uuid, identifier: '44-1' }
  /** As devices send it, with the patient's own number last. */
  const sent = (changes: Record<string, unknown> = {}) => {
    // The changes are laid over the patient's own number and over nothing else, so a refusal can
    // be traced to the one field that a case alters.
    const patient = aPatient({ phone: '98 1' })
    return {
      patient: {
        ...patient,
        identifiers: [
          nationalId,
          { identifierType: cast.patientId.uuid, identifierSourceUuid: source?.uuid, preferred: true, ...changes },
        ],
      },
    }
  }

  it('gets a number from its source and keeps it when the record is sent again', async () => {
    const profile = sent()
    const { data: created } = await ask(`${V1}/zanvikcore/patientprofile/`, profile)
    // The number was sent in the last place but is read here from the first place of the answer.
    // The later check of the update expects the same order.
    const { identifier } = created.patient.identifiers[0]
    expect(identifier).toMatch(/^ZAN\d+$/)

    // Sending the same patient to the address for new ones is refused. A change has to go to the
    // address that ends in the patient's uuid, as it does below.
    const again = await ask(`${V1}/zanvikcore/patientprofile/`, profile)
    expect(again.status).toBe(400)
    // The phone is taken away by naming its type with voided set; no value is needed. It is the
    // sole attribute sent, so none should be left afterwards.
    const phone = { attributeType: { uuid: attributeTypes.phone.uuid }, voided: true }
    const edited = {
      ...profile,
      patient: { ...profile.patient, person: { ...profile.patient.person, attributes: [phone] } },
    }
    // The edited record still names the source and not the number that came from it. A server that
    // drew a number at each save would give the patient a second one here, and the comparison with
    // the first would fail.
    const { data: updated } = await ask(`${V1}/zanvikcore/patientprofile/${profile.patient.uuid}`, edited)
    expect(updated.patient).toMatchObject({
      display: expect.stringContaining(identifier),
      identifiers: [{ identifier }, { identifier: nationalId.identifier }],
    })
    expect(updated.patient.person.attributes ?? []).toEqual([])
  })

  it.each([
    ['a number that somebody else has', { identifier: 'ZAN200900' }, 409],
    ['an unknown source', { identifierSourceUuid: 'none' }, 400],
    ['an unknown type', { identifierType: 'none' }, 400],
  ])('is refused with %s', async (_, changes, status) => {
    const profile = sent(changes)
    expect((await ask(`${V1}/zanvikcore/patientprofile/`, profile)).status).toBe(status)
    // The status alone would not show whether something was stored before the refusal, so the
    // patient is asked for as well.
    expect((await ask(`${V1}/patient/${profile.patient.uuid}`)).status).toBe(404)
  })
})

describe('an encounter that arrives', () => {
  const encounters = `${V1}/zanvikcore/zanvikencounter`
  const drug = { uuid: drugs[0]?.uuid ?? '' }
  // The changes replace whole fields and are not merged into them. A case that alters the unit in
  // dosingInstructions therefore has to give the dose again.
  const order = (changes = {}) => ({
    drug,
    duration: 5,
    durationUnits: 'Day(s)',
    dosingInstructions: { dose: 1, doseUnits: 'Tablet(s)' },
    ...changes,
  })
  const test = { concept: { uuid: conceptUuid('Haemoglobin') } }

  it('gets a visit, and its orders and diagnoses identifiers, which the next save leaves alone, as it does what is voided', async () => {
    const sent = anEncounter({
      observations: [anObservation('Pulse', 72), anObservation('Note', 'Tired')],
      zanvikDiagnoses: [
        { codedAnswer: { uuid: conceptUuid('Anaemia') }, order: 'PRIMARY', certainty: 'CONFIRMED', existingObs: null },
      ],
      orders: [test],
      drugOrders: [order()],
    })
    // The diagnosis goes out with existingObs null and with no name for its answer, and comes back
    // with both. The drug order likewise comes back with a uuid and the name of its drug.
    const { data: whole } = await ask(encounters, sent)
    // The drug orders are emptied before the next save. That the answer to it still matches the
    // whole first one shows that an order which is not sent again is kept, not removed.
    const saved = { ...whole, drugOrders: [] }
    expect(saved.visitUuid).toEqual(expect.any(String))
    expect(saved.zanvikDiagnoses).toMatchObject([{ codedAnswer: { name: 'Anaemia' }, existingObs: expect.any(String) }])
    expect(whole.drugOrders).toMatchObject([{ uuid: expect.any(String), drug: { name: drugs[0]?.name } }])

    const [pulse, note] = saved.observations
    // The second save changes the pulse from 72 to 80 and voids the note. Without includeAll the
    // note is gone from the answer, which leaves one observation.
    const { data: next } = await ask(encounters, {
      ...saved,
      observations: [
        { ...pulse, value: 80 },
        { ...note, voided: true },
      ],
    })
    // The later keys take the place of those in the first answer: one observation with 80 instead
    // of two, and one order that has been given its urgency. Lists have to agree in length here,
    // so a doubled entry would fail.
    expect(next).toMatchObject({ ...whole, orders: [{ urgency: 'ROUTINE' }], observations: [{ value: 80 }] })
    // This sends the uuid of the first pulse again, which the second save has voided. The value 90
    // must not appear anywhere, since what is voided is no longer changed.
    await ask(encounters, { ...saved, observations: [{ ...pulse, value: 90 }] })
    // A new value does not overwrite the old one: 80 stands under a new uuid, while 72 keeps its
    // own and is voided. The order counts as well, with the current value before the voided ones.
    expect((await ask(`${encounters}/${sent.encounterUuid}?includeAll=true`)).data.observations).toMatchObject([
      { uuid: expect.not.stringContaining(pulse.uuid), value: 80, voided: false },
      { uuid: note.uuid, voided: true },
      { uuid: pulse.uuid, value: 72, voided: true },
    ])
    // One event is written for each of the three saves, including the last one, which changed no
    // value.
    expect(
      (await readFeed('events/encounter')).filter(({ object }) => object.includes(sent.encounterUuid)),
    ).toHaveLength(3)
  })

  it.each([
    [
      'a unit that nobody knows',
      { drugOrders: [order({ dosingInstructions: { dose: 1, doseUnits: 'Heap' } })] },
      'doseUnits',
    ],
    [
      'a value beyond its limits',
      { observations: [{ concept: { uuid: conceptUuid('Pulse') }, value: 999 }] },
      'Invalid',
      400,
    ],
    [
      'a word for a number',
      { observations: [{ concept: { uuid: conceptUuid('Pulse') }, value: 'fast' }] },
      'Invalid',
      400,
    ],
    ['a patient whom nobody knows', { patientUuid: 'none' }, 'no patient', 400],
  ])('is refused whole for %s', async (_, changes, message, status = 500) => {
    // The changes come last, so a case with observations of its own replaces the valid pulse. The
    // other cases keep it, and the 404 below then shows that a valid part is not stored when
    // another part is refused. A case without a fourth entry expects status 500.
    const sent = anEncounter({ observations: [anObservation('Pulse', 72)], ...changes })
    expect(await ask(encounters, sent)).toMatchObject({
      status,
      data: { error: { message: expect.stringContaining(message) } },
    })
    expect((await ask(`${encounters}/${sent.encounterUuid}`)).status).toBe(404)
  })

  it('stops what a revision replaces, also in an earlier encounter', async () => {
    // The first order is dated 60,000 milliseconds, one minute, back, so that it has clearly begun
    // before the revision that stops it.
    const given = order({ dateActivated: new Date(Date.now() - 60_000) })
    const { data: first } = await ask(encounters, anEncounter({ drugOrders: [given] }))
    const previousOrderUuid = first.drugOrders[0].uuid
    const { data: second } = await ask(
      encounters,
      anEncounter({ drugOrders: [order({ action: 'REVISE', previousOrderUuid, duration: 9 })] }),
    )
    expect(second.drugOrders).toMatchObject([{ previousOrderUuid, dateStopped: null }])
    const events = await readFeed('events/encounter')
    // Saving the second encounter writes two events: its own and then one for the earlier
    // encounter, whose order was stopped. Without the latter a device would go on showing the
    // replaced order as running.
    expect(events.slice(-2).map(({ object }) => object.includes(first.encounterUuid))).toEqual([false, true])
    expect((await ask(events.at(-1)?.object ?? '')).data.drugOrders[0].dateStopped).toEqual(expect.any(Number))
  })
})
