import { describe, expect, it, vi } from 'vitest'
import { platforms } from '../../../tests/device/testDevice'
import { createRouter } from '../../common/page/routing/startPage'
import { identifierTypes, people } from '../../common/records/testRecords'
import { Spinner } from '../../common/uiHelper/spinner/spinner'
import { aDesk } from '../testDesk'
import { printOwnScreen } from './printPatientFrame'
import { resultRow } from './resultRows'
import { convertToTableHeader, searchConfigOf } from './searchConfig'
import { SearchPatientController } from './searchPatientController'
import type { SearchParameters } from './searchQuery'

async function aSearch(options?: Parameters<typeof aDesk>[0]) {
  const desk = await aDesk(options)
  const screen = await desk.open(SearchPatientController, 'search')
  const search = (typed: Partial<SearchParameters>) => {
    Object.assign(screen.searchParameters, typed)
    return typed.registrationNumber ? screen.searchById() : screen.searchPatients()
  }
  return { ...desk, screen, search, names: () => screen.results?.rows.map(({ givenName }) => givenName) }
}

describe.each(platforms)('the search on %s', platform => {
  it('finds by name, village and phone, with all configured columns, and follows its address', async () => {
    const { search, screen, names, page } = await aSearch({ platform })
    await search({ name: 'mee ' })
    expect(names()).toEqual(['Meera', 'Meena'])
    await search({ addressFieldValue: 'Bhad' })
    expect(screen.results?.rows).toMatchObject([
      { addressFieldValue: { city_village: 'Bhadaure', county_district: 'Kafalpani' } },
    ])
    await search({ name: '', addressFieldValue: '', customAttribute: '220 114' })
    expect([names(), window.location.hash]).toEqual([['Samir'], '#/search?customAttribute=220%20114'])

    page.router.urlService.url('/search?name=Meena')
    await vi.waitFor(() => expect(names()).toEqual(['Meena']))
    expect(screen.searchParameters).toMatchObject({ name: 'Meena', customAttribute: '' })
    const before = screen.results
    await search({})
    expect([names(), screen.results === before]).toEqual([['Meena'], false])
    await search({ name: '  ' })
    expect(screen.results).toBeUndefined()
  })
})

it('pages to the end, and shows nobody twice when patients come meanwhile', async () => {
  const { search, screen, device, page, server } = await aSearch({ patients: 70 })
  await search({ name: 'ZAN' })
  expect(screen.results?.rows).toHaveLength(50)
  const patient = server.hospital.patients.find(people.meena.uuid)
  const person = { ...patient?.person, attributes: [], auditInfo: { dateCreated: new Date().toISOString() } }
  await device.store.createPatient({
    patient: {
      uuid: 'newcomer',
      person,
      identifiers: [{ identifier: 'ZAN1', identifierType: identifierTypes.patientId }],
    },
  })
  await Promise.all([screen.results?.nextPage(), screen.results?.nextPage()])
  await screen.results?.nextPage()
  const uuids = screen.results?.rows.map(({ uuid }) => uuid)
  expect([uuids?.length, new Set(uuids).size, screen.results?.noMoreResultsPresent]).toEqual([70, 70, true])
  expect(uuids).not.toContain('newcomer')
  page.pageEvents.emit('event:synchronised')
  await vi.waitFor(() => expect(screen.results?.rows.map(({ uuid }) => uuid)).toContain('newcomer'))
})

it('leaves nobody out when a synchronisation ends while somebody pages', async () => {
  const { search, screen } = await aSearch({ patients: 170 })
  await search({ name: 'ZAN' })
  await screen.results?.nextPage()
  await Promise.all([screen.results?.renew(), screen.results?.nextPage()])
  while (!screen.results?.noMoreResultsPresent) await screen.results?.nextPage()
  expect(screen.results.rows).toHaveLength(170)
})

it('pages through the patients whose numbers hold the typed one, since the oldest may have just that', async () => {
  const { search, screen, page } = await aSearch({ patients: 70 })
  await search({ registrationNumber: 'ZAN' })
  vi.spyOn(page.patientService, 'search').mockRejectedValueOnce(new Error('The disk is broken'))
  await expect(screen.results?.nextPage()).rejects.toThrow('broken')
  expect([screen.results?.rows.length, screen.results?.nextPageFailure]).toEqual([50, 'failed'])
  await screen.results?.nextPage()
  expect([screen.results?.rows.length, screen.results?.nextPageFailure]).toEqual([70, undefined])
})

it('searches by what the hospital asks for now, not by an old address or the look of last time', async () => {
  const { search, screen, names, page, open } = await aSearch({ config: { patientSearch: { address: null } } })
  const { initialization } = page
  const { look } = initialization
  const customAttributesSearchConfig = { show: true, fields: ['fatherName'] }
  Object.assign(initialization, { shown: { ...look, config: { ...look.config, customAttributesSearchConfig } } })
  vi.spyOn(initialization, 'complete').mockImplementationOnce(async () => {
    Object.assign(initialization, { shown: look })
  })
  await search({ customAttribute: '220 114' })
  expect([names(), screen.results?.firstPage.state]).toEqual([['Samir'], 'shown'])
  const oldAddress = { name: 'Meena', addressFieldValue: 'Nowhere', customAttribute: undefined }
  const reopened = await open(SearchPatientController, 'search', oldAddress)
  await vi.waitFor(() => expect(reopened.results?.rows).toHaveLength(1))
})

it('opens the one patient with a number, lists several, and on Back lists the one', async () => {
  const { search, screen, names, page, open } = await aSearch()
  await search({ name: 'Samir', registrationNumber: 'ZAN20' })
  expect([names(), screen.searchParameters.name]).toEqual([['Meera', 'Meena'], ''])
  await search({ registrationNumber: 'XYZ' })
  expect(screen.results?.firstPage.state).toBe('empty')
  for (const part of ['ZAN20090', '0900']) {
    await search({ registrationNumber: part })
    expect([names(), window.location.hash]).toEqual([['Meena'], expect.stringContaining('/search?')])
  }
  for (const whole of ['44-1207', '200900 ', 'zan200900', 'ZAN 200900']) {
    await open(SearchPatientController, 'search')
    await search({ registrationNumber: whole })
    await vi.waitFor(() => expect(page.navigation.parameters.patientUuid).toBe(people.meena.uuid))
  }
  const back = await open(SearchPatientController, 'search', { registrationNumber: '44-1207' })
  await vi.waitFor(() => expect(back.results?.rows).toHaveLength(1))
  expect(page.navigation.current).toBe('search')
})

it('asks a busy store again, and lets the latest search alone decide', async () => {
  const { search, names, page } = await aSearch()
  const ask = page.storeWorker.call.bind(page.storeWorker)
  let answer = () => {}
  const slow = new Promise<void>(resolve => (answer = resolve))
  const calls = vi.spyOn(page.storeWorker, 'call').mockImplementationOnce((...call) => slow.then(() => ask(...call)))
  const first = search({ registrationNumber: 'ZAN198071' })
  await vi.waitUntil(() => calls.mock.calls.length)
  const second = search({ registrationNumber: 'ZAN20' })
  await vi.waitUntil(() => page.navigation.parameters.registrationNumber === 'ZAN20')
  answer()
  await Promise.all([first, second])
  expect([names(), page.navigation.current]).toEqual([['Meera', 'Meena'], 'search'])
})

it('says that the device does not search by program, searches by the rest, and searches nothing without a privilege', async () => {
  const { search, screen, names, page, errors } = await aSearch({
    config: { patientSearch: { programAttributes: { field: 'Card' } } },
  })
  await search({ programAttributeFieldValue: '7' })
  expect(screen.results?.firstPage.state).toBe('notOnDevice')
  await search({ name: 'Meena', programAttributeFieldValue: '7' })
  expect([names(), screen.results?.ignoresProgram]).toEqual([['Meena'], true])
  await search({ registrationNumber: 'ZAN', programAttributeFieldValue: '7' })
  expect([names(), screen.searchParameters.programAttributeFieldValue]).toEqual([
    expect.arrayContaining(['Meena', 'Meera']),
    '',
  ])
  Object.assign(page.session.currentUser ?? {}, { privileges: [{ name: 'Add Patients' }] })
  await search({ name: 'Meena', programAttributeFieldValue: '' })
  expect([screen.results, errors()]).toEqual([undefined, ['REGISTRATION_INSUFFICIENT_PRIVILEGE']])
})

it('spends the columns in the order of the configuration', async () => {
  const { page } = await aSearch()
  const address = { fields: ['country', 'postal_code', 'state_province', 'county_district', 'city_village'] }
  const personAttributes = { fields: ['a', 'b', 'c'] }
  const patientSearch = {
    address: { field: 'city_village' },
    customAttributes: { fields: [...'abcdef'] },
    programAttributes: { field: 'p' },
  }
  const columns = (patientSearchResults: object | null) => {
    const descriptor = Object.create(page.settings.descriptor, {
      getConfigValue: { value: (name: string) => ({ patientSearch, patientSearchResults })[name] },
    })
    const config = searchConfigOf({ ...page.settings, descriptor })
    return [...config.addressSearchResultsConfig, ...config.personSearchResultsConfig].join(' ')
  }
  expect(columns({ address, personAttributes })).toBe('country state_province county_district city_village')
  expect(columns({ personAttributes, address })).toBe('country a b c')
  expect(columns({ other: { fields: ['x', 'y'] }, personAttributes, address })).toBe('a b')
  expect(columns(null)).toBe('city_village a b c d e f')
  expect(['cityVillage', 'HIV'].map(convertToTableHeader)).toEqual(['City Village', 'H I V'])
})

it("reads the texts of a tablet's store", () => {
  const row = { uuid: '1', patientProgramAttributeValue: '{"Card":"1","Ward":"a","Card":"2"}' }
  expect(resultRow({ ...row, addressFieldValue: '{"country":"Zanvaria"}' as never })).toMatchObject({
    addressFieldValue: { country: 'Zanvaria' },
    patientProgramAttributeValue: { Card: ['1', '2'], Ward: ['a'] },
  })
  expect(resultRow({ ...row, addressFieldValue: '{broken' as never }).addressFieldValue).toEqual({})
})

it('prints a screen only when it stands, however long a busy device takes to draw it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const print = vi.spyOn(window, 'print').mockReturnValue()
  const router = createRouter()
  router.stateRegistry.register({ name: 'patient' })
  printOwnScreen({ router, spinner: new Spinner() })
  await router.stateService.go('patient')
  await vi.advanceTimersByTimeAsync(5000)
  expect(print).not.toHaveBeenCalled()
  document.body.innerHTML = '<main></main>'
  await vi.advanceTimersByTimeAsync(1000)
  expect(print).toHaveBeenCalledTimes(1)
  router.dispose()
  vi.useRealTimers()
})
