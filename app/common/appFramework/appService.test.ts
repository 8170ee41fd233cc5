import { asFunction } from 'awilix'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { aDevice, type TestDevice } from '../../../tests/device/testDevice'
import type { Http } from '../page/http/http'
import { BrokenFile } from '../util/brokenFile'
import type { ConfigFileSource } from './configFiles'

/** As the online client reads its configuration. */
const fromServer = ({ http }: { http: Http }): ConfigFileSource => ({
  loadConfig: address => http.get(address),
})
/** As the device does: all files of a page in one record, where only the last part of an address counts. */
const fromBundle = ({ http }: { http: Http }): ConfigFileSource => ({
  loadConfig: async (address, module) => {
    const { data } = await http.get<Record<string, never>>(`/zanvik_config/openmrs/apps/${module}/${module}.json`)
    return { data: data[address.split('/').pop() ?? ''] as never }
  },
})
const on = (source: typeof fromServer) => aDevice({ services: [{ loadConfigService: asFunction(source).singleton() }] })

let device: TestDevice
beforeEach(async () => {
  device = await on(fromServer)
})

const configPath = (file: string) => `GET /zanvik_config/openmrs/apps/clinical/${file}`
const overridePath = (file: string) => `GET /implementation_config/openmrs/apps/clinical/${file}`
const answer = (request: string, body: unknown) => device.server.faults.add({ request, status: 200, body })

describe('the clinical page', () => {
  const board = 'org.zanvik.clinical.consultation.board'
  const start = async (username: string, password: string) => {
    const { appService } = await device.logIn(username, password)
    return appService.initApp('clinical', { app: true, extension: true }, 'default', [
      'dashboard',
      'visit',
      'medication',
    ])
  }
  const ids = (extensions: readonly { id?: string }[]) => extensions.map(({ id = '' }) => id.split('.').pop())

  it('gets what the sample hospital configured, with its changes laid over it, as far as the user’s rights reach', async () => {
    const ofNurse = ids((await start('nurse', 'Nurse123')).getExtensions(board, 'link'))
    const descriptor = await start('doctor', 'Doctor123')
    expect(ids(descriptor.getExtensions(board, 'link'))).toEqual([
      'observations',
      'diagnosis',
      'treatment',
      'longTerm',
      'orders',
      'investigations',
      'disposition',
      'summary',
    ])
    expect(ofNurse).toEqual(['observations', 'diagnosis', 'disposition', 'summary'])
    expect(descriptor.getConfigValue('program')).toEqual({
      showDetailsWithinDateRange: false,
      caseWorker: { required: true },
      patientInformation: { ageLimit: 12 },
    })
    expect(descriptor.getConfigForPage('visit')).toHaveProperty('general.sections')
  })

  it('reads a template where it is asked for one, and its files with the changes apart', async () => {
    const { appService } = await device.logIn('doctor', 'Doctor123')
    expect(appService.getAppName()).toBeUndefined()
    answer(configPath('appTemplate.json'), { id: 'template' })
    const descriptor = await appService.initApp('clinical', { template: true })
    expect([appService.getAppName(), descriptor.instanceOf, descriptor.getConfig('program')]).toEqual([
      'clinical',
      'template',
      null,
    ])
    const [base, custom] = [{ shouldOverRideConfig: true, a: 1 }, { a: 2 }]
    answer(configPath('visit.json'), base)
    answer(overridePath('visit.json'), custom)
    expect(await appService.loadConfig('visit.json', false)).toEqual([base, custom])
  })

  it('opens with a file missing, and with changes that cannot be read', async () => {
    device.server.faults.add({ request: configPath('visit.json'), status: 404 })
    answer(configPath('app.json'), { config: { quickPrints: true }, shouldOverRideConfig: true })
    device.server.faults.add({ request: overridePath('app.json'), status: 500 })
    const descriptor = await start('doctor', 'Doctor123')
    expect(descriptor.getConfigForPage('visit')).toEqual({})
    expect(descriptor.getConfigValue('quickPrints')).toBe(true)
  })

  it.each([
    [404, '', []],
    [200, '{"config": ', [expect.stringMatching(/in the override of clinical\/app.json$/)]],
  ])('names changes that are broken, not those that are missing: %i', async (status, body, told) => {
    const { appService, messagingService } = await device.logIn('doctor', 'Doctor123')
    device.server.faults.add({ request: overridePath('app.json'), status, body })
    expect((await appService.initApp('clinical')).getConfigValue('program')).toBeTruthy()
    expect(messagingService.messages.error.map(({ value }) => value)).toEqual(told)
  })

  it('reads no changes to a file that doesn’t ask for them', async () => {
    answer(configPath('app.json'), { config: { program: 'as given' } })
    expect((await start('doctor', 'Doctor123')).getConfigValue('program')).toBe('as given')
  })

  it.each([
    ['a page file', configPath('visit.json')],
    ['its changes', overridePath('visit.json')],
  ])('stays closed, and blames no file, while the server answers nothing for %s', async (_, request) => {
    const { appService, messagingService } = await device.logIn('doctor', 'Doctor123')
    device.server.faults.add({ request, cut: true })
    answer(configPath('visit.json'), { shouldOverRideConfig: true })
    await expect(appService.initApp('clinical', {}, undefined, ['visit'])).rejects.toMatchObject({ status: -1 })
    expect(messagingService.messages.error).toEqual([])
  })

  it('goes on by the files that it has read before while the server hangs', async () => {
    const { appService } = await device.logIn('doctor', 'Doctor123')
    const open = () => appService.initApp('clinical', undefined, 'default', ['visit'])
    device.server.faults.add({ request: configPath('visit.json'), status: 404, times: 1 })
    await open()
    const answerAll = device.server.faults.hold('*_config/*')
    const descriptor = await open()
    expect([descriptor.getConfigValue('program'), descriptor.getConfigForPage('visit')]).toEqual([
      expect.anything(),
      {},
    ])
    answerAll()
    // What has come too late for one patient is there for the next.
    const answerAgain = device.server.faults.hold('*_config/*')
    expect((await open()).getConfigForPage('visit')).toHaveProperty('general.sections')
    answerAgain()
  })

  it('says which page file is wrong, and stays closed', async () => {
    const { appService, messagingService } = await device.logIn('doctor', 'Doctor123')
    answer(configPath('visit.json'), '{"general": ')
    await expect(appService.initApp('clinical', {}, undefined, ['visit'])).rejects.toThrow(BrokenFile)
    expect(messagingService.messages.error.map(({ value }) => value)).toEqual([
      expect.stringMatching(/^Incorrect Configuration: {2}\S.*clinical\/visit.json$/),
    ])
  })

  it.each([
    ['app.json', 5],
    ['extension.json', 'Hello'],
  ])('names %s when it holds something else than is due: %j', async (file, content) => {
    const { appService } = await device.logIn('doctor', 'Doctor123')
    answer(configPath(file), JSON.stringify(content))
    const failure = await appService.initApp('clinical').catch(reason => reason)
    expect([failure, String(failure)]).toEqual([expect.any(BrokenFile), expect.stringContaining(`clinical/${file}`)])
  })
})

describe('files read by name', () => {
  it.each([
    ['server', fromServer, { x: [1, 2] }],
    ['device', fromBundle, { x: [0, 2], y: 1, shouldOverRideConfig: true }],
  ])('come from the %s with their changes, and fail when they are missing', async (_, source, content) => {
    device = await on(source)
    const { appService } = await device.logIn('doctor', 'Doctor123')
    await appService.initApp('clinical')
    const base = { x: [0, 2], y: 1, shouldOverRideConfig: true }
    answer(configPath('clinical.json'), { 'x.json': base })
    answer(configPath('x.json'), base)
    answer(overridePath('x.json'), { x: [1], y: null, shouldOverRideConfig: null })
    expect(await appService.loadConfig('x.json')).toEqual(content)
    await expect(appService.loadConfig('none.json')).rejects.toThrow()
  })
})

it('names the extension file by its suffix, the plain one for "default"', async () => {
  const { appService, pageEvents } = await device.logIn('doctor', 'Doctor123')
  const loaded = vi.fn()
  pageEvents.on('event:appExtensions-loaded', loaded)
  device.server.journal.clear()
  // The last ones stand in an address that anybody may have sent.
  for (const suffix of [
    undefined,
    'Default',
    'Programs',
    '/../../../../../document_images/scan',
    'x?',
    'x\\..\\y',
    'x%2Fy',
  ])
    await appService.initApp('clinical', { extension: true }, suffix)
  const files = device.server.journal.requests.map(({ path }) => path)
  expect(files.filter(path => !path.startsWith('/implementation_config/'))).toEqual(
    ['', '', '-Programs', '-..........document_imagesscan', '-x', '-x..y', '-x2Fy'].map(
      suffix => `/zanvik_config/openmrs/apps/clinical/extension${suffix}.json`,
    ),
  )
  expect(loaded).toHaveBeenCalledTimes(7)
})
