import { describe, expect, it, vi } from 'vitest'
import { platforms } from '../../../tests/device/testDevice'
import { identifierText } from '../../common/domain/patient/identifierText'
import type { Identifier } from '../../common/domain/registration/identifier'
import { storeOf } from '../../common/offline/store/storeOf'
import type { PatientProfile } from '../../common/records/patient'
import { aPatient, people } from '../../common/records/testRecords'
import { VisitService } from '../../common/strategies/server/visitService'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { Constants } from '../constants'
import { aDesk, type Desk } from '../testDesk'
import { EditPatientController } from './editPatientController'
import { ValidationUtil } from './validationUtil'

const type = (identifier: Identifier | undefined, registrationNumber: string) =>
  identifier && Object.assign(identifier, { registrationNumber }).generate()
const posts = ({ server }: Desk) => server.journal.sentTo('patientprofile')

describe.each(platforms)('a patient on %s', platform => {
  it('is registered and corrected without the server, which then gets all of it once', async () => {
    const desk = await aDesk({ platform })
    const findServer = desk.device.loseServer()
    const screen = await desk.newPatient({
      image: 'data:image/jpeg;base64,AAAA',
      distanceFromCenter: 2.5,
      belowPovertyLine: false,
    })
    expect(screen.form.patient).toMatchObject({
      householdSize: 4,
      address: { stateProvince: 'Lower District' },
    })
    screen.form.setAge({ years: 30 })
    expect(desk.page.session.unsaved).toBe(true)
    await Promise.all([screen.create(), screen.create()])
    expect([desk.page.navigation.current, desk.page.session.unsaved]).toEqual(['patient.edit', false])

    const { screen: editing, form } = await desk.edit(screen.form.patient.uuid)
    expect(form.patient).toMatchObject({
      image: 'data:image/jpeg;base64,AAAA',
      age: { years: 30 },
      distanceFromCenter: 2.5,
      belowPovertyLine: false,
    })
    form.setName('familyName', 'Bisht ')
    await editing.update()
    expect([editing.form === form, editing.form?.patient.primaryIdentifier?.text]).toEqual([false, ''])

    findServer()
    desk.server.journal.clear()
    await desk.device.synchronise()
    desk.page.pageEvents.emit('syncEnded', { result: 'succeeded' } as never)
    await vi.waitFor(() => expect(editing.form?.patient.primaryIdentifier?.text).toBe('ZAN700001'))
    expect(posts(desk)).toMatchObject([
      { body: { image: 'AAAA' }, answer: { patient: { display: 'ZAN700001 - Tara Bisht' } } },
    ])
    expect(desk.page.session.unsaved).toBe(false)
  })

  it.each([
    ['corrected', '888112', 'ZAN888112'],
    ['emptied, as people without a card need', '', 'ZAN700001'],
  ])("whose typed number turns out to be somebody else's reaches the server once it is %s", async (_, typed, given) => {
    const desk = await aDesk({ platform })
    const { patients } = desk.server.hospital
    const identifiers = people.samir.identifiers?.map(each => ({ ...each, identifier: 'ZAN888111' }))
    patients.write({ ...people.samir, uuid: 'elsewhere', identifiers })
    const screen = await desk.newPatient()
    Object.assign(screen.form.patient.primaryIdentifier ?? {}, { hasOldIdentifier: true })
    type(screen.form.patient.primaryIdentifier, '888111')
    await screen.create()
    const { uuid } = screen.form.patient
    await desk.device.synchronise()
    expect(patients.ownerOf('ZAN888111')).toBe('elsewhere')

    const { screen: editing, form } = await desk.edit(uuid)
    expect(form.patient.primaryIdentifier).toMatchObject({ isUnconfirmed: true, text: 'ZAN888111' })
    type(form.patient.primaryIdentifier, typed)
    expect([desk.page.session.unsaved, form.patient.primaryIdentifier?.isIdentifierRequired()]).toEqual([true, false])
    await editing.update()
    await desk.device.synchronise()
    expect([patients.ownerOf(given), patients.ownerOf('ZAN888111')]).toEqual([uuid, 'elsewhere'])
    expect((await desk.edit(uuid)).form.patient.primaryIdentifier).toMatchObject({ isUnconfirmed: false })
  })

  it.each([
    ['left alone', undefined, 'ZAN888111', false],
    ['emptied', '', 'ZAN888111', false],
    ['corrected', '888112', 'ZAN888112', true],
  ])(
    'whose typed number the server takes while it is being %s has it on the open form',
    async (_, typed, text, open) => {
      const desk = await aDesk({ platform })
      const screen = await desk.newPatient()
      Object.assign(screen.form.patient.primaryIdentifier ?? {}, { hasOldIdentifier: true })
      type(screen.form.patient.primaryIdentifier, '888111')
      await screen.create()
      const { form } = await desk.edit(screen.form.patient.uuid)
      if (typed !== undefined) type(form.patient.primaryIdentifier, typed)
      await desk.device.synchronise()
      desk.page.pageEvents.emit('syncEnded', { result: 'succeeded' } as never)
      // It is answered after the form's own question.
      await desk.page.patientService.get(String(form.patient.uuid))
      await vi.waitFor(() =>
        expect(form.patient.primaryIdentifier).toMatchObject({ uuid: open ? undefined : expect.any(String), text }),
      )
      expect([form.patient.primaryIdentifier?.isUnconfirmed, form.isEdited]).toEqual([open, typed !== undefined])
    },
  )

  it('gets the next number although the hospital has replaced the source that was to make it', async () => {
    const desk = await aDesk({ platform })
    const screen = await desk.newPatient()
    const selectedIdentifierSource = { uuid: 'of last year', prefix: 'VIL' }
    Object.assign(screen.form.patient.primaryIdentifier ?? {}, { selectedIdentifierSource })
    await screen.create()
    await desk.device.synchronise()
    const atServer = desk.server.hospital.patients.find(String(screen.form.patient.uuid))
    expect(atServer?.identifiers).toMatchObject([{ identifier: 'VIL700001' }])
  })

  it('who lives outside its area gets the number of the server all the same, and keeps it', async () => {
    const desk = await aDesk({ platform, place: 'Village Clinic' })
    const screen = await desk.newPatient()
    // "Enter ID" was ticked and unticked.
    screen.form.patient.primaryIdentifier?.clearRegistrationNumber()
    await screen.create()
    const { uuid = '' } = screen.form.patient
    const { screen: openMeanwhile, form } = await desk.edit(uuid)
    expect([form.patient.primaryIdentifier, ...form.patient.extraIdentifiers]).toMatchObject([
      { isAwaited: true },
      { isAwaited: false },
    ])
    await desk.device.synchronise()
    expect(desk.server.journal.sentTo(`patient/${uuid}`)).toEqual([])
    const found = await desk.page.patientService.search({ identifier: 'ZAN700001' })
    expect(found.pageOfResults).toMatchObject([{ uuid, identifier: 'ZAN700001' }])

    await openMeanwhile.update()
    await desk.device.synchronise()
    expect(openMeanwhile.form?.patient.primaryIdentifier?.text).toBe('ZAN700001')
    expect(desk.server.hospital.patients.find(uuid)?.identifiers).toMatchObject([{ identifier: 'ZAN700001' }])
  })

  it('keeps the form when the typed number is taken, and saves it with another', async () => {
    const { newPatient, errors, page } = await aDesk({ platform })
    const screen = await newPatient()
    type(screen.form.patient.primaryIdentifier, '200900 ')
    await screen.create()
    expect([errors(), page.navigation.current]).toEqual([
      [expect.stringContaining('ZAN200900 is already in use')],
      'newpatient',
    ])
    type(screen.form.patient.primaryIdentifier, '5')
    await screen.create()
    expect([errors(), page.navigation.current]).toEqual([[], 'patient.edit'])
  })
})

it('finds the owner of a number that was typed here for somebody else, who keeps it until it is corrected', async () => {
  const desk = await aDesk()
  const { hospital } = desk.server
  const screen = await desk.newPatient()
  type(screen.form.patient.primaryIdentifier, '888111')
  await screen.create()
  const identifiers = people.samir.identifiers?.map(each => ({ ...each, uuid: 'given', identifier: 'ZAN888111' }))
  hospital.changePatient({ ...(hospital.patients.find(people.samir.uuid) ?? people.samir), uuid: 'owner', identifiers })
  await desk.device.synchronise()
  const found = async () =>
    (await desk.page.patientService.search({ identifier: 'ZAN888111' })).pageOfResults.map(({ givenName }) => givenName)
  expect(await found()).toEqual(['Tara', 'Samir'])

  const { screen: editing, form } = await desk.edit(screen.form.patient.uuid)
  form.setName('familyName', 'Bisht')
  await editing.update()
  type(editing.form?.patient.primaryIdentifier, 'ZAN888112')
  await editing.update()
  expect([desk.errors(), await found()]).toEqual([[], ['Samir']])
  type(editing.form?.patient.primaryIdentifier, 'zan888111')
  await editing.update()
  expect(desk.errors()).toEqual([expect.stringContaining('is already in use')])
})

it('is still found by a number of a kind that the hospital no longer asks for, after her record was edited', async () => {
  const desk = await aDesk()
  const patient = aPatient({ givenName: 'Tara', identifier: 'ZAN888113', nationalId: '44-77' })
  desk.server.hospital.patients.write(patient)
  await desk.device.store.createPatient({ patient })
  const types = await desk.device.store.getReferenceData<readonly { primary: boolean }[]>('IdentifierTypes')
  await desk.device.store.insertReferenceData(
    'IdentifierTypes',
    types?.data.filter(each => each.primary),
    null,
  )
  const { screen, form } = await desk.edit(patient.uuid)
  form.setName('familyName', 'Bisht')
  await screen.update()
  const { pageOfResults } = await desk.page.patientService.search({ query: '44-77' })
  expect(pageOfResults).toMatchObject([{ familyName: 'Bisht', identifier: 'ZAN888113' }])
  await desk.device.synchronise()
  expect(posts(desk)).toMatchObject([{ body: { patient: { identifiers: [{ identifier: 'ZAN888113' }] } } }])
  expect(desk.server.hospital.patients.find(patient.uuid)?.identifiers).toHaveLength(2)
})

describe('a cleared number', () => {
  const numbersOf = async ({ page }: Desk, query: string) =>
    (await page.patientService.search({ query })).pageOfResults.map(row => row.extraIdentifiers)

  it('is not saved when it was only typed', async () => {
    const desk = await aDesk()
    const screen = await desk.newPatient()
    for (const text of ['12', '1', '']) type(screen.form.patient.extraIdentifiers[0], text)
    await screen.create()
    await desk.device.synchronise()
    expect(posts(desk)).toMatchObject([{ body: { patient: { identifiers: [{ identifierPrefix: 'ZAN' }] } } }])
  })

  it('is not sent when it was saved only on the device', async () => {
    const desk = await aDesk()
    const { screen } = await desk.edit(people.samir.uuid)
    for (const text of ['77-1', '']) {
      type(screen.form?.patient.extraIdentifiers[0], text)
      await screen.update()
    }
    await desk.device.synchronise()
    expect(posts(desk)).toMatchObject([{ body: { patient: { identifiers: [{ preferred: true }] } } }])
  })

  it('is shown nowhere, and goes out voided after a further edit too', async () => {
    const desk = await aDesk()
    const { screen, form } = await desk.edit(people.meena.uuid)
    type(form.patient.extraIdentifiers[0], '')
    await screen.update()
    expect(screen.form?.patient.extraIdentifiers).toMatchObject([{ registrationNumber: null, text: '' }])
    await screen.update()
    expect([await numbersOf(desk, 'Meena'), await numbersOf(desk, '44-1207')]).toEqual([['{}'], []])
    await desk.device.synchronise()
    expect(desk.server.hospital.patients.find(people.meena.uuid)?.identifiers).toMatchObject([
      { identifier: 'ZAN200900' },
    ])
  })

  const POST = 'POST *patientprofile*'
  /** Each brings the number to the server, and clears it at another moment. */
  const moments: Record<string, (desk: Desk, clear: () => Promise<void>) => Promise<unknown>> = {
    'after the download': ({ device }, clear) => device.synchronise().then(clear),
    'between push and download': ({ page }, clear) => page.offlinePush().then(clear),
    'while it is on its way': async (desk, clear) => {
      const release = desk.server.faults.hold(POST)
      const push = desk.page.offlinePush()
      await vi.waitUntil(() => posts(desk).length)
      await clear().finally(release)
      await push
    },
    'after an answer that was lost': async ({ page, server }, clear) => {
      server.faults.add({ request: POST, status: 504, afterStoring: true, times: 1 })
      await page.offlinePush().then(clear)
    },
  }

  it.each(Object.entries(moments))('stays away when it is cleared %s', async (_, sendAndClear) => {
    const desk = await aDesk()
    const { screen, form } = await desk.edit(people.samir.uuid)
    type(form.patient.extraIdentifiers[0], '77-1')
    await screen.update()
    await sendAndClear(desk, async () => {
      type(screen.form?.patient.extraIdentifiers[0], '')
      await screen.update()
      await screen.update()
    })
    await desk.device.synchronise()
    expect(desk.server.hospital.patients.find(people.samir.uuid)?.identifiers).toHaveLength(1)
    expect([await numbersOf(desk, '77-1'), await desk.page.eventQueue.isEmpty()]).toEqual([[], true])
  })

  it('of the server gives way to the live one, as a voided attribute does', async () => {
    const desk = await aDesk()
    const {
      person,
      identifiers = [],
      ...patient
    } = desk.server.hospital.patients.find(people.meena.uuid) ?? people.meena
    const voided = identifiers.map(each => ({ ...each, uuid: `old ${each.uuid}`, identifier: 'OLD', voided: true }))
    const attributes = person.attributes?.flatMap(each => [
      each,
      { ...each, uuid: `old ${each.uuid}`, value: 'OLD', voided: true },
    ])
    desk.server.hospital.changePatient({
      ...patient,
      person: { ...person, attributes },
      identifiers: [...voided, ...identifiers, ...voided],
    })
    await desk.device.synchronise()
    const { form } = await desk.edit(people.meena.uuid)
    expect(form.patient).toMatchObject({
      primaryIdentifier: { text: 'ZAN200900' },
      extraIdentifiers: [{ text: '44-1207' }],
      phoneNumber: '+91 98765 43210',
    })
    expect(identifierText((await desk.page.patientService.get(people.meena.uuid)).patient)).toBe('ZAN200900')
    expect(await numbersOf(desk, 'Meena')).toEqual([expect.stringContaining('44-1207')])
  })
})

it.each(['while the form was open', 'at the moment of the save'])(
  'keeps what another window or a synchronisation has changed %s',
  async moment => {
    const desk = await aDesk()
    const { openmrsPatientMapper, patientService } = desk.page
    const { screen, form } = await desk.edit(people.meena.uuid)
    const others = (stored: PatientProfile) => {
      const other = Object.assign(openmrsPatientMapper.map(stored), { phoneNumber: '7654321', dead: true })
      other.address.cityVillage = 'Banjkot'
      type(other.extraIdentifiers[0], '44-9999')
      return other
    }
    form.setName('middleName', 'Devi')
    const saved = patientService.update(people.meena.uuid, others)
    if (moment === 'while the form was open') await saved
    await Promise.all([saved, screen.update()])
    expect([desk.errors(), screen.form?.patient]).toMatchObject([
      [],
      {
        givenName: 'Meena',
        middleName: 'Devi',
        phoneNumber: '7654321',
        dead: true,
        address: { cityVillage: 'Banjkot' },
        extraIdentifiers: [{ text: '44-9999' }],
      },
    ])
  },
)

it('keeps a death and the days of the server through edits without the server', async () => {
  const desk = await aDesk()
  const first = await desk.edit(people.samir.uuid)
  expect(DateUtil.getDateWithoutTime(first.form.patient.birthdate)).toBe('1965-01-30')
  const cause = await vi.waitUntil(() => first.form.causesOfDeath[1])
  first.form.selectIsDead({ deathDate: new Date(2026, 11, 1), causeOfDeath: cause })
  expect(first.form.disableIsDead()).toBe(true)
  for (const isSentBetween of [false, true, false]) {
    const findServer = desk.device.loseServer()
    await first.screen.update()
    findServer()
    if (isSentBetween) await desk.device.synchronise()
    first.screen = (await desk.edit(people.samir.uuid)).screen
  }
  await desk.device.synchronise()
  expect(desk.server.hospital.patients.find(people.samir.uuid)?.person).toMatchObject({
    dead: true,
    causeOfDeath: { display: 'Accident' },
    deathDate: expect.stringContaining('2026-12-01'),
    birthdate: expect.stringContaining('1965-01-30'),
  })
})

describe('a save that is refused', () => {
  it.each([
    ['by validators', undefined, ['REGISTRATION_AGE_ERROR_KEY', 'REGISTRATION_TELEPHONE_NUMBER_ERROR_KEY']],
    [
      'by one that throws',
      'Zanvik.Registration.customValidator = { givenName: { method: () => null.x } }',
      ['REGISTRATION_VALIDATOR_FAILED_KEY', expect.stringContaining('registration/fieldValidation.js')],
    ],
  ])('%s says why and stores nothing', async (_, script, messages) => {
    const { newPatient, errors, page } = await aDesk({ script })
    await (await newPatient({ age: { days: -1 }, phoneNumber: '12345' })).create()
    expect([errors(), await page.eventQueue.getCount(), page.navigation.current]).toEqual([messages, 0, 'newpatient'])
  })

  it.each([
    [
      'throws',
      () => {
        throw new Error('The disk is full')
      },
    ],
    ['answers an error', () => JSON.stringify({ data: { error: 'full', patient: { uuid: '1', person: {} } } })],
    ['answers no patient', () => JSON.stringify({ data: {} })],
  ])("by a tablet's store that %s says so and keeps the form", async (_, answer) => {
    vi.stubGlobal('reportError', vi.fn())
    const { edit, errors, page } = await aDesk({ platform: 'android' })
    const { screen, form } = await edit(people.meena.uuid)
    form.setName('givenName', 'Mina')
    vi.spyOn(page.AndroidOfflineService, 'createPatient').mockImplementation(answer)
    await screen.update()
    expect([errors(), screen.form, page.session.unsaved, page.spinner.isWaiting]).toEqual([
      ['REGISTRATION_NOT_SAVED_KEY'],
      form,
      true,
      false,
    ])
  })

  it('keeps the form of a clerk who went back meanwhile', async () => {
    vi.stubGlobal('reportError', vi.fn())
    const { newPatient, errors, page } = await aDesk({ config: { showSaveConfirmDialog: null } })
    const screen = await newPatient()
    let fail = (_: Error) => {}
    const write = vi.spyOn(storeOf(page), 'createPatient').mockReturnValueOnce(
      new Promise((_, reject) => {
        fail = reject
      }),
    )
    const saving = screen.create()
    await vi.waitFor(() => expect(write).toHaveBeenCalled())
    await Promise.allSettled([page.navigation.go('search')])
    fail(new Error('The disk is full'))
    await saving
    expect([errors(), page.navigation.current]).toEqual([['REGISTRATION_NOT_SAVED_KEY'], 'newpatient'])
    await page.navigation.go('search')
    expect(page.navigation.current).toBe('search')
  })

  it('is judged by dotted keys, on whole dates and never on what is empty', () => {
    const method = vi.fn(() => false)
    const keys = ['birthdate', 'list.0.number', 'age.days', 'empty', 'caste']
    const validators = Object.fromEntries(keys.map(key => [key, { method, errorMessage: key }]))
    const [birthdate, caste] = [new Date(0), { uuid: '1', name: 'caste' }]
    const snapshot = {
      caste: 'x ',
      birthdate,
      age: { days: 0 },
      empty: null,
      list: [{ number: '7' }],
      constructor: 'x',
    }
    expect(ValidationUtil.validate(snapshot, [caste], validators)).toEqual(['caste', 'birthdate', 'list.0.number'])
    expect(method.mock.calls.slice(0, 2)).toEqual([
      ['caste', 'x', caste],
      ['birthdate', birthdate, undefined],
    ])
  })
})

it('leads on where the key of a link has asked during the save, unless that has failed', async () => {
  vi.stubGlobal('reportError', vi.fn())
  const { newPatient, page } = await aDesk()
  const screen = await newPatient()
  const link = Object.assign(document.createElement('a'), { href: '#/patient/new' })
  document.body.append(link)
  const saveAndPress = () => {
    const saving = screen.create()
    link.click()
    return saving
  }
  const follow = vi.spyOn(page.navigation, 'follow')
  vi.spyOn(storeOf(page), 'createPatient').mockRejectedValueOnce(new Error('The disk is full'))
  await saveAndPress()
  expect([page.navigation.current, follow.mock.calls]).toEqual(['newpatient', []])
  await saveAndPress()
  expect([page.navigation.current, follow.mock.calls]).toEqual(['newpatient', [[link.href]]])
  link.remove()
})

it('has no form for a patient who is not on the device', async () => {
  const screen = await (await aDesk()).open(EditPatientController, 'patient.edit', { patientUuid: 'nobody' })
  await vi.waitFor(() => expect([screen.loading.state, screen.form]).toEqual(['notOnDevice', undefined]))
})

describe('a configured next step', () => {
  const step = (order: number, forwardUrl: string) => ({
    extensionPointId: Constants.nextStepConfigId,
    type: 'config',
    order,
    extensionParams: { forwardUrl },
  })
  const extensions = { later: step(2, '#/patient/new'), first: step(1, '#/search?name={{patientUuid}}') }

  it('forwards a stored patient without asking, and leaves a new one saved on the edit screen', async () => {
    const { newPatient, edit, page, errors } = await aDesk({ extensions })
    const created = await newPatient()
    created.actions.setSubmitSource('configAction')
    await created.create()
    expect([page.navigation.current, errors()]).toEqual(['patient.edit', ['NO_LOCATION_TAGGED_TO_VISIT_LOCATION']])
    const { screen } = await edit(created.form.patient.uuid)
    screen.actions.setSubmitSource('configAction')
    await screen.update()
    await vi.waitFor(() => expect(page.navigation.parameters.name).toBe(created.form.patient.uuid))
  })

  it('starts a visit of the usual kind first, where a visit location is known', async () => {
    const { newPatient, page, server } = await aDesk({ extensions, services: { visitService: VisitService } })
    const screen = await newPatient()
    page.initialization.visitLocation = 'hospital'
    server.faults.add({ request: 'POST */visit', status: 200, body: {} })
    screen.actions.setSubmitSource('configAction')
    await screen.create()
    const { regEncounterConfiguration: config } = page.settings
    const visitType =
      config.visitTypes?.[config.getDefaultVisitType(page.sessionService.getLoginLocationUuid()) ?? 'Field']
    expect(server.journal.sentTo('/visit')).toMatchObject([
      { body: { patient: screen.form.patient.uuid, location: 'hospital', visitType } },
    ])
    await vi.waitFor(() => expect(page.navigation.current).toBe('search'))
  })
})
