import { expect, it, vi } from 'vitest'
import type { ServerAnswer } from '../../common/domain/registration/attributeTypeMapper'
import { people } from '../../common/records/testRecords'
import { pause } from '../../common/util/calls/pause'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { NavigationController } from '../header/navigationController'
import { aDesk } from '../testDesk'
import { identifierInputs } from './identifierInputs'
import type { PatientCommonController } from './patientCommonController'

const shown = ({ sections }: PatientCommonController) =>
  sections.filter(each => each.isShown).map(each => `${each.settings.key}${each.expand ? '' : ' (closed)'}`)

it('runs the section rules at first and by field, and checks nothing that they hide', async () => {
  const script = `
    Zanvik.Registration.customValidator = { rationCard: { method: () => false, errorMessage: 'No such card' }, gender: { method: 1 } }
    Zanvik.Registration.AttributesConditions.rules = {
      age: ({ age }) => (age.years > 60 ? { show: ['scheme', 'unknown'] } : { hide: ['scheme'] }),
      gender: () => { throw new Error('A broken rule') },
    }`
  const reportError = vi.fn()
  vi.stubGlobal('reportError', reportError)
  const { newPatient, errors, page } = await aDesk({ script })
  const screen = await newPatient({ rationCard: 'X' })
  const { form } = screen
  form.setAge({ years: 70 })
  expect([shown(form), reportError.mock.calls.length]).toEqual([['household', 'additional (closed)'], 1])
  form.handleUpdate('age')
  await screen.create()
  expect([shown(form), errors()]).toEqual([['household', 'scheme', 'additional (closed)'], ['No such card']])
  form.setAge({ years: 7 })
  form.handleUpdate('age')
  await screen.create()
  expect(page.navigation.current).toBe('patient.edit')
})

it('opens a section for a default that names an answer, and takes none that there is not', async () => {
  const { newPatient } = await aDesk({
    config: { patientInformation: { defaults: { occupation: 'Farmer', education: 'Unheard of' } } },
  })
  const { form } = await newPatient()
  expect(form.patient).toMatchObject({
    occupation: { conceptUuid: expect.any(String), value: 'Farmer' },
    education: undefined,
  })
  expect(shown(form)).toContain('additional')
})

it('saves defaults and entries only where the rules let the form ask for them', async () => {
  const patientInformation = { defaults: { occupation: 'Farmer', householdSize: 4 } }
  const script = `Zanvik.Registration.AttributesConditions.rules = {
    age: ({ age }) => (age.years >= 15 ? { show: ['additional'] } : { hide: ['additional'] }),
  }`
  const { newPatient, edit } = await aDesk({ config: { patientInformation }, script })
  const registered = async (years: number) => {
    const screen = await newPatient({ givenName: `Tara ${years}`, distanceFromCenter: 2.5 })
    screen.form.setAge({ years, days: 1 })
    await screen.form.settle()
    await screen.create()
    return (await edit(screen.form.patient.uuid)).form.patient
  }
  const adult = await registered(30)
  expect(adult).toMatchObject({
    occupation: { value: 'Farmer' },
    householdSize: 4,
    distanceFromCenter: 2.5,
  })
  const newborn = await registered(0)
  expect([newborn.occupation, newborn.householdSize, newborn.distanceFromCenter]).toEqual([undefined, 4, undefined])
  for (const [{ uuid }, distanceFromCenter] of [
    [newborn, 2.5],
    [adult, null],
  ] as const) {
    const { form, screen } = await edit(uuid)
    Object.assign(form.patient, { distanceFromCenter })
    form.setAge({ years: 0 })
    form.handleUpdate('age')
    await screen.update()
    expect((await edit(uuid)).form.patient.distanceFromCenter).toBeUndefined()
  }
})

it('an age compares as its years in a rule, and one that nobody knows as no number', async () => {
  const script = `Zanvik.Registration.AttributesConditions.rules = {
    birthdate: ({ age }) => ({ [age < 15 ? 'hide' : 'show']: ['additional'] }),
  }`
  const { newPatient } = await aDesk({ script })
  const { form } = await newPatient()
  const isShownFor = (birthdate: Date | null) => {
    form.setBirthdate(birthdate)
    form.handleUpdate('birthdate')
    return shown(form).includes('additional')
  }
  expect([new Date(), null].map(isShownFor)).toEqual([false, true])
})

it('knows the answer that a default names where the server has another language', async () => {
  const { newPatient, page } = await aDesk({ config: { patientInformation: { defaults: { occupation: 'Farmer' } } } })
  await page.configurations.load(['patientAttributesConfig'])
  const names = ['Paysan', 'Farmer', 'Agricultor'].map(display => ({ display }))
  const inFrench = (_: string, value: ServerAnswer) =>
    value?.display === 'Farmer' && value.names ? { ...value, display: 'Paysan', names } : value
  const types = JSON.parse(JSON.stringify(page.configurations.patientAttributesConfig()), inFrench)
  vi.spyOn(page.configurations, 'patientAttributesConfig').mockReturnValue(types)
  const { form } = await newPatient()
  expect(form.patient.occupation).toMatchObject({ value: 'Paysan' })
})

it('keeps age and birth date in step without rewriting what is typed, and ties the caste until it is changed', async () => {
  const { newPatient, device } = await aDesk()
  const { form } = await newPatient()
  const { patient } = form
  device.time = new Date(2026, 11, 26, 10)
  form.setAge({ years: null })
  expect([form.lacksAge, patient.birthdate]).toEqual([true, null])
  form.setAge({ days: 0 })
  expect([form.lacksAge, DateUtil.getDateWithoutTime(patient.birthdate)]).toEqual([false, '2026-12-26'])
  form.setAge({ months: 12 })
  expect(DateUtil.getDateWithoutTime(patient.birthdate)).toBe('2025-12-26')
  form.setBirthdate(new Date(1992, 10, 20))
  expect(patient.age).toMatchObject({ years: 34, months: 1, days: 6 })
  form.setBirthdate(null)
  expect(patient.age?.years).toBeNull()
  device.time = new Date(2027, 2, 31, 10)
  form.setBirthdate(new Date(1997, 1, 28))
  for (const years of [3, 30]) form.setAge({ years })
  expect(DateUtil.getDateWithoutTime(patient.birthdate)).toBe('1997-02-28')

  form.setCasteAsLastName(true)
  form.setName('familyName', 'Rana')
  expect(patient.caste).toBe('Rana')
  patient.caste = 'Ranawat'
  form.attributeChanged('caste')
  form.setName('familyName', 'Rai')
  expect([patient.caste, patient.sameAsLastName]).toEqual(['Ranawat', false])
  for (const isTied of [true, false]) form.setCasteAsLastName(isTied)
  expect(patient.caste).toBe('Ranawat')
})

it('locks only the read-only fields that have a saved value, and asks for numbers by their sources', async () => {
  const { newPatient, edit } = await aDesk({
    config: { readOnlyFields: ['phoneNumber', 'caste'], readOnlyExtraIdentifiers: ['National ID'] },
  })
  const inputs = ({ patient, isNew, config }: PatientCommonController) =>
    [patient.primaryIdentifier, ...patient.extraIdentifiers].map(each =>
      Object.entries(each ? identifierInputs(each, isNew, config) : {}).flatMap(([input, isThere]) =>
        isThere ? input : [],
      ),
    )
  const created = (await newPatient({ phoneNumber: '1234567' })).form
  expect([created.isReadOnly('phoneNumber'), inputs(created)]).toEqual([
    false,
    [
      ['source', 'enterId'],
      ['number', 'isLocked'],
    ],
  ])
  const { form } = await edit(people.meena.uuid)
  expect([form.isReadOnly('phoneNumber'), form.isReadOnly('caste'), inputs(form)[0]]).toEqual([true, false, ['text']])
})

it('asks before entries are left, until the clerk has chosen to leave, and not after merely looking', async () => {
  const { edit, page } = await aDesk()
  await edit(people.meena.uuid)
  await page.navigation.go('search')
  const { form, screen } = await edit(people.meena.uuid)
  const { leavePrompt } = screen
  form.setName('middleName', 'Devi')
  const held = page.navigation.go('search')
  await vi.waitUntil(() => leavePrompt.isOpen)
  leavePrompt.cancelTransition()
  await expect(held).rejects.toBeDefined()
  expect(page.navigation.current).toBe('patient.edit')
  const allowed = page.navigation.go('newpatient')
  await vi.waitUntil(() => leavePrompt.isOpen)
  leavePrompt.continueWithoutSaving()
  await allowed
  await page.navigation.go('search')
})

it('asks before a logout takes the entries along', async () => {
  const { edit, page } = await aDesk()
  const openPage = vi.spyOn(page.navigation, 'openPage').mockReturnValue()
  const { form, screen } = await edit(people.meena.uuid)
  form.setName('middleName', 'Devi')
  for (const answer of ['cancelTransition', 'continueWithoutSaving'] as const) {
    expect(openPage).not.toHaveBeenCalled()
    const leaving = new NavigationController(page).logOut(screen.leavePrompt)
    await vi.waitUntil(() => screen.leavePrompt.isOpen)
    screen.leavePrompt[answer]()
    await leaving
  }
  expect(openPage).toHaveBeenCalledOnce()
})

it.each(['save', 'enterVisitDetails'] as const)(
  'asks when Back leads to the patient before, and not after "%s"',
  async step => {
    const { edit, newPatient, page } = await aDesk()
    await edit(people.meena.uuid)
    const screen = await newPatient()
    window.history.back()
    await vi.waitUntil(() => screen.leavePrompt.isOpen)
    screen.leavePrompt.cancelTransition()
    await vi.waitFor(() =>
      expect([page.navigation.current, window.location.hash]).toEqual(['newpatient', '#/patient/new']),
    )
    screen.actions.setSubmitSource(step)
    await screen.create()
    expect([page.navigation.parameters.patientUuid, screen.leavePrompt.isOpen]).toEqual([
      screen.form.patient.uuid,
      false,
    ])
    // An empty form in between would look as if nobody had been registered.
    window.history.back()
    await vi.waitFor(() => expect(page.navigation.parameters.patientUuid).toBe(people.meena.uuid))
  },
)

it('leads to the address of the search, also when the clerk goes forward again before the answer', async () => {
  const { edit, page } = await aDesk()
  await page.navigation.go('search')
  const { screen, form: entries } = await edit(people.meena.uuid)
  const { leavePrompt } = screen
  const [form, asks] = [window.location.hash, () => window.onbeforeunload !== null]
  expect(asks()).toBe(false)
  entries.setName('middleName', 'Devi')
  // A reload would lose it, and so would a second Back.
  expect(asks()).toBe(true)
  window.history.back()
  await vi.waitUntil(() => leavePrompt.isOpen)
  window.history.forward()
  await vi.waitUntil(() => window.location.hash === form)
  await pause()
  leavePrompt.continueWithoutSaving()
  expect(asks()).toBe(false)
  await vi.waitFor(() => expect([page.navigation.current, window.location.hash]).toEqual(['search', '#/search']))
})

it('counts as unchanged once what the next card left in a field is taken back; only numbers are scanned', async () => {
  const { edit } = await aDesk()
  const { screen, form } = await edit(people.meena.uuid)
  const fill = { givenName: 'Meena', givenNameLocal: '' }
  for (const [name, before] of Object.entries(fill)) {
    form.setName(name, `${before}ZAN200900`)
    expect(screen.hasUnsaved).toBe(true)
    form.setName(name, before)
    form.scanned()
    expect(screen.hasUnsaved).toBe(false)
  }
  expect(['familyName', 'ageYears', 'cityVillage', 'rationCard'].filter(field => form.takesCode(field))).toEqual([
    'rationCard',
  ])
})
