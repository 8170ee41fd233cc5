import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { cases } from '../../../sandbox/server/hospital/cases'
import { aClinicalPage, dashboardOf } from '../../../tests/device/clinicalPage'
import { DATABASE, platforms, type TestPlatform } from '../../../tests/device/testDevice'
import { aPatient } from '../../common/records/testRecords'
import { getHeadings } from './headings'
import { PatientsListController } from './patientsListController'
import { type ListedPatient, Search, type SearchType } from './search'

async function aList(platform: TestPlatform, files?: Readonly<Record<string, object>>) {
  const { device, errors, open, page } = await aClinicalPage({ platform, files })
  await open('/default/patient/search')
  const follow = vi.spyOn(page.navigation, 'follow')
  const begin = () => {
    const list = new PatientsListController(page)
    const leave = list.start()
    onTestFinished(leave)
    const tab = (name: string) => list.search.searchTypes.find(type => type.name === name) as SearchType
    const names = () => list.search.searchResults.map(({ name }) => name)
    const settled = () => vi.waitFor(() => expect(list.answer?.state).not.toBe('loading'))
    const find = (text: string) => {
      list.type(text)
      return list.searchPatients()
    }
    return { list, leave, tab, names, settled, find }
  }
  return { device, errors, follow, begin, page }
}

describe.each(platforms)('on %s', platform => {
  it('lists who was seen of late, searches, and opens a single hit at once', async () => {
    const { begin, follow } = await aList(platform)
    const { list, names, settled, find } = begin()
    await settled()
    expect(names()).toContain('Birkha Damai')
    await find('nobody at all')
    expect([names(), list.search.noResultsMessage]).toEqual([[], 'No results found'])
    await find('ZAN1000')
    expect([names().length > 1, follow.mock.calls]).toEqual([true, []])
    await find('ZAN100001')
    expect(follow.mock.lastCall?.[0]).toBe(`#${dashboardOf(cases.child)}`)
  })

  it('lists after "Sync" who has been registered since, and opens nobody then', async () => {
    const { begin, device, follow, page } = await aList(platform)
    const { names, settled, find } = begin()
    const arrive = async (givenName: string) => {
      await device.store.createPatient({
        patient: aPatient({ givenName, familyName: 'Magar', dateCreated: new Date().toISOString() }),
      })
      page.pageEvents.emit('event:synchronised')
    }
    await settled()
    await arrive('Tara')
    await vi.waitFor(() => expect(names()).toContain('Tara Magar'))
    await find('Tilak Magar')
    expect(names()).toEqual([])
    await arrive('Tilak')
    await vi.waitFor(() => expect(names()).toEqual(['Tilak Magar']))
    expect(follow).not.toHaveBeenCalled()
  })

  it('shows the photo of a patient who is not sent yet', async () => {
    const { begin, device } = await aList(platform)
    const patient = aPatient({ givenName: 'Tara', familyName: 'Damai' })
    await device
      .openPage()
      .eventQueue.saveAndQueue({ url: '/patientprofile/', patientUuid: patient.uuid, dbName: DATABASE }, () =>
        device.store.createPatient({ patient, image: 'AAAA' }),
      )
    const { list, settled, find } = begin()
    await settled()
    await find('Damai')
    const imageOf = (name: string) => list.search.searchResults.find(row => row.name === name)?.image
    await vi.waitFor(() => expect(imageOf('Tara Damai')).toBe('data:image/jpeg;base64,AAAA'))
    expect(imageOf('Birkha Damai')).toMatch(/patientImage\?patientUuid=/)
  })

  it("lets no late list of recent patients replace a search's result or another tab", async () => {
    const { begin } = await aList(platform)
    const searching = begin()
    await searching.find('Khatri')
    expect(searching.names()).toEqual(['Dambar Khatri'])
    const { list, tab, names, settled } = begin()
    list.switchSearchType(tab('On the wards'))
    await settled()
    await searching.find('Sunar')
    expect([names(), list.answer?.state, list.patientCount(tab('On the wards'))]).toEqual([[], 'notOnDevice', null])
    expect(tab('In the hospital')).toBeUndefined()
  })
})

it('finds patients by an identifier for which the query of a hospital gives a number', () => {
  const search = new Search('')
  search.updatePatientList([{ uuid: 'a', identifier: 100_004 } as object as ListedPatient, { uuid: 'b' }])
  search.searchParameter = '1000'
  search.filterPatientsByIdentifier()
  expect(search.searchResults.map(({ uuid }) => uuid)).toEqual(['a'])
})

it.each([
  ['tile', 1, [true, false, true]],
  ['tabular', 2, [false, true, false]],
])('knows of a %s view with %i patients how it looks, and whether one is alone', (view, count, expected) => {
  const search = new Search('', [{ view, refreshTime: 0, showPrint: false, printHtmlLocation: null }])
  search.updatePatientList(Array.from({ length: count }, (_, at) => ({ uuid: String(at) })))
  expect([search.isTileView(), search.isTabularView(), search.hasSingleActivePatient()]).toEqual(expected)
})

describe('online', () => {
  it('counts every lookup, narrows one down as somebody types, and returns to it', async () => {
    const { begin, follow } = await aList('online')
    const { list, tab, names, settled } = begin()
    const counts = () => list.search.searchTypes.map(type => list.patientCount(type))
    expect([names(), list.answer, counts()]).toEqual([[], null, [null, '...', '...']])
    list.switchSearchType(tab('In the hospital'))
    await settled()
    await vi.waitFor(() => expect(counts()).toEqual([null, 3, 1]))
    list.type('a')
    list.filterPatientsAndSubmit()
    expect(follow).not.toHaveBeenCalled()
    list.type('zan100004 - BIR ')
    list.filterPatientsAndSubmit()
    expect([counts()[1], follow.mock.lastCall?.[0]]).toEqual([1, `#${dashboardOf(cases.tuberculosis)}`])
    expect(begin().list.search.searchType?.name).toBe('In the hospital')
  })

  it('opens nobody for a press on a row that a refresh has just moved under the finger', async () => {
    const { begin, device, follow } = await aList('online')
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
    onTestFinished(() => void vi.useRealTimers())
    const { list, tab, settled } = begin()
    list.switchSearchType(tab('In the hospital'))
    await settled()
    const all = list.search.searchResults
    const refresh = async () => {
      vi.advanceTimersByTime(60_000)
      await settled()
    }
    const opensAnybody = () => {
      follow.mockClear()
      list.choose(list.search.searchResults[0] as ListedPatient)
      return follow.mock.calls.length > 0
    }
    expect(opensAnybody()).toBe(true)
    await refresh()
    expect(opensAnybody()).toBe(true)
    const change = device.server.faults.add({ request: '*/zanvikcore/sql*', status: 200, body: all.slice(1) })
    await refresh()
    expect([list.search.searchResults.length, opensAnybody()]).toEqual([all.length - 1, false])
    vi.advanceTimersByTime(500)
    expect(opensAnybody()).toBe(true)
    change()
    // The note that nobody answers moves the rows, too.
    device.server.faults.add({ request: '*/zanvikcore/sql*', cut: true })
    await refresh()
    expect([list.answer?.state, opensAnybody()]).toEqual(['needsServer', false])
  })

  it('refreshes a lookup by its timer, but not while somebody types, nor after the list is left', async () => {
    const { begin, device } = await aList('online')
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    onTestFinished(() => void vi.useRealTimers())
    const { list, tab, settled, leave } = begin()
    list.switchSearchType(tab('In the hospital'))
    await settled()
    const asked = list.answer
    list.type('Bir')
    vi.advanceTimersByTime(60_000)
    expect(list.answer).toBe(asked)
    device.server.hospital.visits.open({ patientUuid: cases.child.uuid, type: 'OPD', start: new Date() })
    list.type('')
    vi.advanceTimersByTime(60_000)
    await settled()
    expect(list.patientCount(tab('In the hospital'))).toBe(4)
    leave()
    expect(vi.getTimerCount()).toBe(0)
  })

  it('finds a name that was copied out of two cells', async () => {
    const { begin } = await aList('online')
    const { find, names } = begin()
    await find('\u202aDambar\tKhatri\u202c')
    expect(names()).toEqual(['Dambar Khatri'])
  })

  it('says that the server does not answer, never that nobody was found', async () => {
    const { begin, device } = await aList('online')
    const { list, find, names } = begin()
    const bringServer = device.server.faults.add({ request: '*/search/patient', cut: true })
    await find('ZAN1000')
    expect([list.answer?.state, list.search.noResultsMessage]).toEqual(['needsServer', null])
    bringServer()
    await list.tryAgain()
    expect([names().length, list.mayBeMore]).toEqual([Object.keys(cases).length, false])
  })

  it.each([{ message: 'Upstream is busy' }, { pageOfResults: [{ message: 'Upstream is busy' }] }])(
    'takes the answer %j for a failure, of a search and of a lookup',
    async body => {
      const { begin, device } = await aList('online')
      device.server.faults.add({ request: '*/search/patient', status: 200, body })
      device.server.faults.add({ request: '*/sql', status: 200, body })
      const { list, find, tab, settled } = begin()
      await find('Khatri')
      expect([list.answer?.state, list.search.noResultsMessage]).toEqual(['failed', null])
      list.switchSearchType(tab('On the wards'))
      await settled()
      expect([list.answer?.state, list.patientCount(tab('On the wards'))]).toEqual(['failed', '...'])
    },
  )

  it('hands a query its parameters as JSON, and names one that the server lacks in place of "nobody"', async () => {
    const lookup = (searchHandler: string) => ({
      id: searchHandler,
      extensionPointId: 'org.zanvik.patient.search',
      type: 'config',
      label: searchHandler,
      extensionParams: { searchHandler, additionalParams: { ward: 'A' } },
    })
    const extensions = {
      ours: lookup('emrapi.sqlSearch.activePatients'),
      slip: lookup('emrapi.sqlSearch.activPatients'),
    }
    const { begin, device, errors } = await aList('online', { 'extension.json': extensions })
    const { list, settled, tab } = begin()
    list.switchSearchType(tab('emrapi.sqlSearch.activPatients'))
    await settled()
    expect([list.answer?.state, errors()]).toEqual([
      'failed',
      [expect.stringMatching(/activPatients", in clinical\/extension.json: slip.extensionParams.searchHandler$/)],
    ])
    const asked = device.server.journal.requests.find(({ path }) => path.endsWith('/sql'))
    expect(asked?.query.additionalParams).toEqual(['{"ward":"A"}'])
    // Its timer may ask for an empty list again and again.
    await list.tryAgain()
    const whetherItIsThere = device.server.journal.requests.filter(({ query }) =>
      query.property?.includes('emrapi.sqlSearch.activPatients'),
    )
    expect(whetherItIsThere).toHaveLength(1)
  })

  it('names a column that the list lacks, and a place in its address, and opens the patient all the same', async () => {
    const extensionParams = {
      searchHandler: 'emrapi.sqlSearch.activePatients',
      searchColumns: ['name', 'identifer'],
      forwardUrl: '#/{{configName}}/patient/{{patientUid}}/dashboard',
    }
    const ours = { extensionPointId: 'org.zanvik.patient.search', type: 'config', extensionParams }
    const { begin, errors, follow } = await aList('online', { 'extension.json': { ours } })
    const { list, settled } = begin()
    await settled()
    list.forwardPatient(cases.child)
    expect(follow.mock.lastCall?.[0]).toBe(`#${dashboardOf(cases.child)}`)
    expect(errors()).toEqual([
      expect.stringContaining('no column "identifer", in clinical/extension.json: ours.extensionParams.searchColumns'),
      expect.stringContaining(
        'no value for "{{patientUid}}", in clinical/extension.json: ours.extensionParams.forward',
      ),
    ])
  })

  it("shows a lookup's own columns, and opens a row's own address in a new window if its scheme is safe", async () => {
    const { begin } = await aList('online')
    const { list, tab, settled } = begin()
    list.switchSearchType(tab('On the wards'))
    await settled()
    expect(getHeadings(list.search.searchResults)).toEqual(['identifier', 'name', 'Ward', 'Bed', 'Since'])
    const opened = vi.spyOn(window, 'open').mockReturnValue(null)
    for (const forwardUrl of [' javascript:alert(1)', 'https://pacs.example/{{patientUuid}}/{{visitUuid}}'])
      list.forwardPatient({ uuid: 'one', forwardUrl })
    expect(opened.mock.calls).toEqual([['https://pacs.example/one/null', '_blank', 'noopener']])
  })
})
