import { expect, it, vi } from 'vitest'
import { platforms } from '../../../tests/device/testDevice'
import { people } from '../../common/records/testRecords'
import { ownPath } from '../addresses'
import { NavigationController } from '../header/navigationController'
import { aDesk } from '../testDesk'
import { Initialization } from './initialization'
import { pageStart } from './pageStart'

it('starts up for the search, the new patient and each patient, and gives services the current configuration', async () => {
  const { page, device } = await aDesk()
  const seen = new Set<unknown>()
  const moves = [
    ['search', {}, 1],
    ['search', { name: 'Meena' }, 1],
    ['newpatient', {}, 2],
    ['patient.edit', { patientUuid: people.meena.uuid }, 3],
    ['patient.printSticker', {}, 3],
    ['patient.edit', { patientUuid: people.samir.uuid }, 4],
  ] as const
  for (const [state, parameters, starts] of moves) {
    await page.navigation.go(state, parameters)
    expect(seen.add(page.patientConfiguration).size, state).toBe(starts)
  }
  expect(page.patient.create().primaryIdentifier?.selectedIdentifierSource?.prefix).toBe('ZAN')
  await device.store.insertConfig('registration', { 'app.json': { config: { defaultIdentifierPrefix: 'VIL' } } }, null)
  await page.navigation.go('newpatient')
  expect(page.patient.create().primaryIdentifier?.selectedIdentifierSource?.prefix).toBe('VIL')
  expect(new NavigationController(page).extensions).toEqual([])
})

it.each([
  ['/nowhere', 'search'],
  ['/patient/new', 'newpatient'],
  [`/patient/${people.meena.uuid}`, 'patient.edit'],
])('opens the address %s as %s', async (address, state) => {
  const { page } = await aDesk()
  page.router.urlService.url(address)
  await vi.waitFor(() => expect(page.navigation.current).toBe(state))
})

it.each([
  ['/search?name=a.html', '/search?name=a.html'],
  ['#/patient/1', '/patient/1'],
  ['patient/1', '/patient/1'],
  ['../clinical/index.html#/default', undefined],
  ['/app/clinical/#/default', undefined],
  ['https://lab.example/patient', undefined],
])('takes the configured address %s for %s', (address, path) => expect(ownPath(address)).toBe(path))

it('opens no screen without a login, or without the kinds of numbers', async () => {
  const { page } = await aDesk()
  const stored = page.configurationService.getConfigurations
  page.configurationService.getConfigurations = async names => ({
    ...(await stored(names)),
    identifierTypesConfig: undefined,
  })
  await expect(page.navigation.go('newpatient')).rejects.toMatchObject({
    detail: { reason: 'REGISTRATION_NOT_SET_UP_KEY' },
  })
  const askedForLogin = vi.fn()
  page.pageEvents.on('event:auth-loginRequired', askedForLogin)
  page.offlineService.setItem('authenticationResponse', { authenticated: false })
  await expect(page.navigation.go('search')).rejects.toBeDefined()
  expect([askedForLogin.mock.calls.length, page.navigation.current, page.spinner.isWaiting]).toEqual([1, '', false])
})

it.each(platforms)(
  'registers on %s also where the hospital has slipped in the names of sexes and roles',
  async platform => {
    const { page, newPatient } = await aDesk({
      platform,
      properties: { 'mrs.genders': '{"F": "Female", "M": "Male",}', 'zanvik.relationshipTypeMap': 'Doctor, Nurse' },
    })
    await (await newPatient()).create()
    expect([page.navigation.current, page.settings.genderMap]).toEqual(['patient.edit', { F: 'Female', M: 'Male' }])
  },
)

it('opens the search as it looked last, without the store, and then follows the configuration or tells what is missing', async () => {
  const { page, device } = await aDesk()
  await page.navigation.go('search')
  const { look } = page.initialization
  const config = { patientSearch: { searchByPatientIdentifier: false } }
  await device.store.insertConfig('registration', { 'app.json': { config } }, null)
  let startStore = (_: string) => {}
  vi.spyOn(page.offlineDbService, 'initSchema').mockReturnValueOnce(
    new Promise(started => {
      startStore = started
    }),
  )
  const next = new Initialization(page)
  await next.openSearch()
  expect(next.look).toEqual(JSON.parse(JSON.stringify(look)))
  startStore('metaData')
  await next.complete()
  expect([look, next.look].map(({ config }) => config.patientIdentifierSearchConfig.show)).toEqual([true, false])

  page.configurationService.getConfigurations = async () => ({})
  const last = new Initialization(page)
  await last.openSearch()
  await expect(last.complete()).rejects.toMatchObject({ reason: 'REGISTRATION_NOT_SET_UP_KEY' })
  await expect(new Initialization(page).openSearch()).rejects.toMatchObject({ reason: 'REGISTRATION_NOT_SET_UP_KEY' })
})

it('asks a tablet for little before the search, and for the rest before the first patient', async () => {
  const { page } = await aDesk({ platform: 'android' })
  const asked = vi.spyOn(page.androidDbService, 'getReferenceData')
  const names = () => asked.mock.calls.splice(0).map(([name]) => name)
  await page.navigation.go('search')
  expect(names()).toEqual(['IdentifierTypes', 'AddressHierarchyLevels', 'Genders'])
  await page.initialization.loadAhead()
  expect(names()).toContain('RelationshipType')
  await page.navigation.go('newpatient')
  expect([names(), page.settings.relationshipTypes.length > 0]).toEqual([[], true])

  const opened = vi.spyOn(page.androidDbService, 'initSchema')
  const next = new Initialization(page)
  await next.openSearch()
  expect([next.look.config, opened.mock.calls]).toEqual([expect.any(Object), []])
  await next.complete()
  expect(opened).toHaveBeenCalled()
})

it('opens the first patient also when what was to be loaded ahead has failed', async () => {
  const { page } = await aDesk()
  await page.navigation.go('search')
  vi.spyOn(page.offlineDbService, 'getReferenceData').mockRejectedValueOnce(new Error('The store is busy'))
  await expect(page.initialization.loadAhead()).rejects.toThrow('busy')
  await page.navigation.go('newpatient')
  expect(page.settings.patientConfiguration.attributeTypes.length).toBeGreaterThan(0)
})

it('keeps one periodic synchronisation through a restart, and clears errors with the screen', async () => {
  const { page, errors } = await aDesk()
  vi.spyOn(window, 'scrollTo').mockReturnValue()
  pageStart(page)
  await page.navigation.go('search')
  const { syncWatch } = page
  syncWatch.sync()
  page.pageEvents.emit('schedulerStage', 'STAGE 0')
  expect(syncWatch.isBusy).toBe(true)
  page.pageEvents.emit('schedulerStage', null, true)
  page.pageEvents.emit('schedulerStage', null)
  expect([syncWatch.isBusy, page.schedulerService.jobs.filter(job => job.isRunning).length]).toEqual([false, 1])
  page.schedulerService.stopSync()
  page.messagingService.showMessage('error', 'Of the last screen')
  await page.navigation.go('newpatient')
  expect(errors()).toEqual([])
})
