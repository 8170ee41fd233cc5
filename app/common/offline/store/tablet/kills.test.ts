/*
 * Kills the app at each point of a write and checks what the next start finds. dyingEverywhere
 * repeats a scenario with a growing budget of shell calls, and each attempt prepares its records
 * on a living page, lets one action run through dyingAfter, then opens new pages on the same
 * device. What counts afterwards is the state from before the action or from after it, and that
 * device, observation rows and sandbox server agree. Within a test the attempts share one tablet
 * and one server, so most bring a new identifier or name; an attempt that ends alive ends the
 * loop.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { createServer, type SandboxServer } from '../../../../../sandbox/server'
import { conceptUuid } from '../../../../../sandbox/server/hospital/dictionary'
import { attributeTypes, identifierTypes } from '../../../../../sandbox/server/hospital/registry'
import { aMortalTablet } from '../../../../../tests/device/mortalTablet'
import { asValues, DATABASE, type DevicePage } from '../../../../../tests/device/testDevice'
import { Identifiers } from '../../../domain/registration/identifiers'
import { Patient } from '../../../domain/registration/patient'
import type { EncounterDraft, ObservationRecord } from '../../../records/encounter'
import type { PatientRecord } from '../../../records/patient'
import { aPatient, people } from '../../../records/testRecords'
import { generateUuid } from '../../../util/uuid'

/**
 * The forms and the tablet take their types from the sandbox's own registry, so a patient made
 * here has types that the server knows.
 */
const patientConfiguration = { identifierTypes, attributeTypes }

let server: SandboxServer
let tablet: Awaited<ReturnType<typeof aMortalTablet>>

/** A page as it opens after a start of the app. */
async function aFreshPage(): Promise<DevicePage> {
  const page = tablet.device.openPage()
  // Start-up has ended before anyone gets the page, so checks made on it see what a user would
  // find after the restart, not what the death left lying about.
  await page.offlineDbInitialization()
  return page
}

/** Does something anew until it ends before the app dies: after no call of the shell, after one, and so on. */
async function dyingEverywhere(attempt: (calls: number) => Promise<boolean>): Promise<void> {
  let calls = 0
  while (!(await attempt(calls))) calls++
  // The count is the first budget that sufficed. With 3 the action died after 0, 1 and 2 calls; a
  // smaller number would mean that it hardly touched the shell and the test proved little.
  expect(calls).toBeGreaterThan(2)
}

/** A call that only reads leaves the device as it was. */
const isWrite = (method: string) => /^(create|delete|insert)/.test(method)

/**
 * Rows become arrays in the order of the columns, so two queries can be compared although their
 * columns have different names.
 */
const rows = (select: string, name = DATABASE) => tablet.databases.named(name).rows(select).map(Object.values)

/** Each observation is found by one row of its own, which says what its encounter says. */
function expectWholeEncounters(name?: string): void {
  // IS NOT 1 also keeps observations without a voided mark, for which json_extract gives NULL;
  // with <> they would drop out.
  const standing = `SELECT encounter.uuid, json_extract(value, '$.uuid') AS observation, json_extract(value, '$.value')
    FROM encounter, json_each(encounterJson, '$.observations') WHERE json_extract(value, '$.voided') IS NOT 1`
  // No filter for voided ones here: a row that outlived its observation must show up as one too
  // many.
  const found = `SELECT encounterUuid, uuid AS observation, json_extract(observationJson, '$.value') FROM observation`
  expect(rows(`${found} ORDER BY observation`, name)).toEqual(rows(`${standing} ORDER BY observation`, name))
}

const entered = (name: string, value: unknown) => ({ concept: { uuid: conceptUuid(name), name }, value })
const valuesOf = (observations: readonly ObservationRecord[] = []) =>
  observations.flatMap(({ concept, value, voided }) => (voided ? [] : [`${concept.name} ${value}`])).sort()

describe('when the app dies between any two calls of the shell', { timeout: 120_000 }, () => {
  beforeEach(async () => {
    // A test starts with a new hospital and a new tablet, but its attempts do not: whatever an
    // earlier attempt stored is still there in the next.
    server = createServer({ patients: 3 })
    tablet = await aMortalTablet({ server, services: [asValues({ patientConfiguration })] })
    await tablet.device.setUp('doctor')
  })

  // A function, because the body of describe runs before beforeEach has made a server.
  const providers = () => [{ uuid: String(server.hospital.accounts[0]?.providerUuid) }]
  // Takes the draft first and the page later, so the same save can run on a living page or be
  // handed to dyingAfter.
  const saving = (draft: EncounterDraft) => async (page: DevicePage) => (await page.encounterService.create(draft)).data

  it('an encounter is as before the save or as after it, and the server gets it once', async () => {
    await dyingEverywhere(async calls => {
      const encounterUuid = generateUuid()
      const about = { encounterUuid, patientUuid: people.meena.uuid, providers: providers() }
      const page = await aFreshPage()
      const first = await saving({ ...about, observations: [entered('Pulse', 72), entered('Weight', 61)] })(page)
      const [pulse, weight] = first.observations ?? []
      // One change of each kind: Pulse goes from 72 to 80 under its old identifier, Weight is
      // voided, and Height is new and has no identifier yet. Saved whole, this reads "Height 170"
      // and "Pulse 80".
      const observations = [{ ...pulse, value: 80 }, { ...weight, voided: true }, entered('Height', 170)]
      const saved = await tablet.dyingAfter(calls, saving({ ...about, observations } as EncounterDraft))

      const next = await aFreshPage()
      const stored = (await tablet.device.store.getEncounterByEncounterUuid(encounterUuid))?.encounter
      // The earlier state is allowed only if the app died. The new one is allowed in both cases,
      // since death may come after the last write but before the answer. A mixture such as "Pulse
      // 80" with "Weight 61" fails.
      const possible = [['Height 170', 'Pulse 80'], ...(saved ? [] : [['Pulse 72', 'Weight 61']])]
      expect(possible).toContainEqual(valuesOf(stored?.observations))
      expectWholeEncounters()
      // Whichever state survived must be the one that reaches the server, even if the user was
      // never told that it was saved.
      expect(await next.offlinePush()).toBe('succeeded')
      expect(valuesOf(server.hospital.encounters.find(encounterUuid)?.observations)).toEqual(
        valuesOf(stored?.observations),
      )
      return Boolean(saved)
    })
  })

  const newPatient = (page: DevicePage, changes: object) => {
    const preferences = { hasOldIdentifier: false, identifierPrefix: 'VIL' }
    const identifiers = new Identifiers({ patientConfiguration, preferences })
    // The changes are assigned last, so an edit can put the uuid of a registered patient over the
    // one that create has given.
    return Object.assign(new Patient({ age: page.age, identifiers }).create(), { gender: 'F', ...changes })
  }
  const nameOf = (uuid: string) => server.hospital.patients.find(uuid)?.person.names?.[0]?.givenName
  const found = async (page: DevicePage, q: string) =>
    (await page.patientService.search(q)).data.pageOfResults.map(({ uuid, givenName }) => [uuid, givenName])

  it('a patient is registered once or not at all, and keeps what was saved before an edit', async () => {
    await dyingEverywhere(async calls => {
      // Patients of earlier attempts stay on the tablet; a family name of its own lets the search
      // find the one of this attempt.
      const familyName = `Number${calls}`
      const registering = async (page: DevicePage) => {
        const form = newPatient(page, { givenName: 'Mena', familyName, birthdate: new Date(1992, 3, 17) })
        return String((await page.patientServiceStrategy.create(form)).data?.patient.uuid)
      }
      const registered = await tablet.dyingAfter(calls, registering)
      const page = await aFreshPage()
      const here = await found(page, familyName)
      // After a death the list is compared with its own first entry: none or one passes, two fail.
      // A registration that was answered must be found under exactly the uuid it gave.
      expect(here).toEqual(registered ? [[registered.answer, 'Mena']] : here.slice(0, 1))

      // If death left no patient, one is registered undisturbed, so that the edit below has
      // something to correct.
      const uuid = String(here[0]?.[0] ?? (await registering(page)))
      const corrected = await tablet.dyingAfter(calls, async next => {
        const form = newPatient(next, { uuid, givenName: 'Meena', familyName, birthdate: new Date(1992, 3, 17) })
        return next.patientServiceStrategy.update(uuid, () => form, attributeTypes)
      })
      const last = await aFreshPage()
      const names = corrected ? ['Meena'] : ['Mena', 'Meena']
      // Without a row the name is undefined, which is not among the permitted names; a second row
      // lands in others. Both fail, so exactly one patient must be left.
      const [[, shown] = [], ...others] = await found(last, familyName)
      expect([names.includes(String(shown)), others]).toEqual([true, []])
      expect(await last.offlinePush()).toBe('succeeded')
      expect(nameOf(uuid)).toBe(shown)
      // Both actions get the same budget, and the loop goes on until it suffices for the longer
      // one.
      return Boolean(registered && corrected)
    })
  })

  it('a patient is found by the numbers of her record, and by no earlier ones', async () => {
    await dyingEverywhere(async calls => {
      const patient = aPatient({ nationalId: `77-${calls}` })
      const storing = (each: PatientRecord) => (page: DevicePage) =>
        page.androidDbService.createPatient({ patient: each })
      await storing(patient)(await aFreshPage())
      // Keeps the first identifier at most, so rows of the others have to go.
      const corrected = { ...patient, identifiers: patient.identifiers?.slice(0, 1) }
      const saved = await tablet.dyingAfter(calls, storing(corrected))

      const stored = await (await aFreshPage()).androidDbService.getPatientByUuid(patient.uuid)
      // Reads the table itself, since the patient's record would not betray a row left from the
      // earlier version.
      const numbers = rows(`SELECT identifier FROM patient_identifier WHERE patientUuid = '${patient.uuid}'`).flat()
      expect(numbers.sort()).toEqual(stored?.patient.identifiers?.map(({ identifier }) => identifier).sort())
      return Boolean(saved)
    })
  })

  it('a patient whom the server has deleted stays away, also after a correction that was broken off', async () => {
    await dyingEverywhere(async calls => {
      const patient = aPatient({ nationalId: `88-${calls}` })
      const { androidDbService } = await aFreshPage()
      await androidDbService.createPatient({ patient })
      // Plants the note of a correction that was broken off, as JSON in a list of texts. Mending
      // creates a noted patient who is not stored, so a note that outlived the deletion would
      // bring her back.
      await androidDbService.insertMarker('unfinished', null, [JSON.stringify({ patient })])
      const deleted = await tablet.dyingAfter(calls, page =>
        page.androidDbService.createPatient({ patient: { ...patient, voided: true } }),
      )
      const isThere = async (page: DevicePage) =>
        (await page.androidDbService.getPatientByUuid(patient.uuid)) !== undefined
      // This page is opened without its initialization and shows what death left. The start that
      // follows must not change whether she is there.
      const wasThere = await isThere(tablet.device.openPage())
      expect(await isThere(await aFreshPage())).toBe(wasThere)
      return Boolean(deleted)
    })
  })

  it('the server gets a patient and an encounter once, and the device knows what has become of them', async () => {
    await dyingEverywhere(async calls => {
      const page = await aFreshPage()
      const form = newPatient(page, {
        givenName: 'Sita',
        familyName: `Number${calls}`,
        birthdate: new Date(1992, 3, 17),
      })
      const patientUuid = String((await page.patientServiceStrategy.create(form)).data?.patient.uuid)
      const encounter = await saving({
        patientUuid,
        providers: providers(),
        observations: [entered('Pulse', 72)],
        zanvikDiagnoses: [
          { freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED', diagnosisDateTime: null },
        ],
        orders: [{ concept: { uuid: conceptUuid('Haemoglobin'), name: 'Haemoglobin' } }],
      } as unknown as EncounterDraft)(page)
      const sent = await tablet.dyingAfter(calls, next => next.offlinePush())

      const next = await aFreshPage()
      // The first run finishes what was broken off; the second must find nothing to send twice.
      for (let run = 0; run < 2; run++) expect(await next.offlinePush()).toBe('succeeded')
      const atServer = server.hospital.encounters.of(patientUuid)
      const summary = atServer.map(({ observations, zanvikDiagnoses, orders }) => [
        valuesOf(observations),
        zanvikDiagnoses?.filter(({ voided }) => !voided).length,
        orders?.length,
      ])
      expect([nameOf(patientUuid), summary]).toEqual(['Sita', [[['Pulse 72'], 1, 1]]])
      const stored = (await tablet.device.store.getEncounterByEncounterUuid(encounter.encounterUuid))?.encounter
      // The draft named neither a visit nor an identifier for the order, so these can only match
      // if the device took them over from the server.
      expect(stored).toMatchObject({
        visitUuid: atServer[0]?.visitUuid,
        orders: [{ uuid: atServer[0]?.orders?.[0]?.uuid }],
      })
      expectWholeEncounters()
      return Boolean(sent)
    })
  })

  it('two patients whose cards were interchanged are on the device all the time, and soon found by the right numbers', async () => {
    const uuids = rows('SELECT uuid FROM patient LIMIT 2').flat().map(String)
    await dyingEverywhere(async calls => {
      // Read anew in each attempt, and both before either is changed: every attempt swaps the
      // cards back again.
      const [one, two] = uuids.map(uuid => server.hospital.patients.find(uuid) as PatientRecord)
      server.hospital.changePatient({ ...(one as PatientRecord), identifiers: two?.identifiers })
      server.hospital.changePatient({ ...(two as PatientRecord), identifiers: one?.identifiers })
      // Only writes use up the budget, as a death between two reads leaves the same device as the
      // death before them.
      const read = await tablet.dyingAfter(calls, page => page.offlinePull(), isWrite)

      const page = await aFreshPage()
      // Both must be there before anything is pulled again. The right numbers are asked for only
      // after the next pull has ended.
      for (const uuid of uuids) expect((await page.patientService.getPatient(uuid)).data.uuid).toBe(uuid)
      await page.offlinePull()
      for (const uuid of uuids) {
        const number = server.hospital.patients.find(uuid)?.identifiers?.[0]?.identifier ?? 'none'
        const { data } = await page.patientService.search('', 0, number)
        expect(data.pageOfResults.map(row => row.uuid)).toEqual([uuid])
      }
      return Boolean(read)
    })
  })

  it('the first download ends with the same records as one that nothing disturbed', async () => {
    const { offlineService } = tablet.device.openPage()
    offlineService.setItem('eventLogCategories', ['patient', 'encounter', 'LabOrderResults'])
    const begin = async (name: string) => {
      // Each download gets a database of its own and an empty list of what is synced, so that it
      // begins at the beginning.
      for (const [key, value] of Object.entries({ synced: {}, dbNames: [name], currentDbName: name }))
        offlineService.setItem(key, value)
      await tablet.device.openPage().androidDbService.initSchema(name)
      await tablet.device.openPage().offlineLocationInitialization()
    }
    const download = (page: DevicePage) => page.offlineSyncInitialization(true)
    // Ordered by content, because a download that was resumed may have stored its rows in another
    // order.
    const records = (name: string) =>
      [
        'patientJson FROM patient',
        'identifier FROM patient_identifier',
        'encounterJson FROM encounter',
        'visitJson FROM visit',
        'labOrderResultsJson FROM lab_order_result',
      ].map(columns => rows(`SELECT ${columns} ORDER BY 1`, name))
    await begin('Undisturbed')
    await download(tablet.device.openPage())
    const whole = records('Undisturbed')
    // Otherwise two downloads that stored nothing would count as equal.
    expect(whole.every(({ length }) => length > 0)).toBe(true)

    await dyingEverywhere(async calls => {
      const name = `Disturbed ${calls}`
      await begin(name)
      const downloaded = await tablet.dyingAfter(calls, download, isWrite)
      const page = tablet.device.openPage()
      await page.androidDbService.initSchema(name)
      // The settings are not reset by begin here, so this download goes on from what the dead page
      // left. It also runs after one that ended, and must then change nothing.
      await download(page)
      expect(records(name)).toEqual(whole)
      expectWholeEncounters(name)
      return Boolean(downloaded)
    })
  })
})
