import { describe, expect, it, vi } from 'vitest'
import { type AddressEntry, blocks } from '../../../sandbox/server/hospital/places'
import { platforms } from '../../../tests/device/testDevice'
import type { AddressMatch } from '../../common/records/metadata'
import { aDesk } from '../testDesk'
import { AddressFieldsController } from './addressFieldsController'

async function anAddress(
  showAddressFieldsTopDown: boolean,
  saved: Record<string, string> = {},
  platform?: (typeof platforms)[number],
  strictAutocompleteFromLevel = 'countyDistrict',
) {
  const addressHierarchy = { showAddressFieldsTopDown, strictAutocompleteFromLevel }
  const { page, device } = await aDesk({ platform, config: { addressHierarchy } })
  // A block that the store finds before "Kafal", with a village of its own.
  const level = (levelId: number, addressField: string) => ({
    levelId,
    addressField,
    name: addressField,
    uuid: addressField,
    required: false,
  })
  for (const [id, name, addressHierarchyLevel, parentId] of [
    [901, 'Kafal', level(3, 'COUNTY_DISTRICT'), 2],
    [905, 'Dharapani ', level(3, 'COUNTY_DISTRICT'), 2],
    [902, 'Khet (Upper)', level(4, 'CITY_VILLAGE'), 901],
    [903, 'Pena', level(4, 'CITY_VILLAGE'), 901],
    [904, 'Peña', level(4, 'CITY_VILLAGE'), 901],
  ] as const)
    await device.store.insertAddressHierarchy({
      addressHierarchyEntryId: id,
      uuid: name,
      name,
      addressHierarchyLevel,
      parentId,
    })
  await page.navigation.go('newpatient')
  const fields = new AddressFieldsController(page, Object.assign(page.patient.create().address, saved))
  await fields.start()
  const offers = async (field: string, text: string) =>
    fields.getAddressDataResults(await fields.getAddressEntryList(field, text))
  const pick = async (field: string, text: string) => {
    const [offer] = await offers(field, text)
    if (!offer) throw new Error(`Nothing is offered for ${text}`)
    fields.change(field, offer.value)
    fields.addressFieldSelected(field, offer)
  }
  const type = (field: string, text: string) => {
    fields.change(field, text)
    return fields.takeTyped()
  }
  const where = (test: 'isIllegal' | 'isReadOnly' | 'isRequired') =>
    fields.shownLevels.filter(each => fields[test](each)).map(({ name }) => name)
  return {
    fields,
    offers,
    pick,
    type,
    where,
    texts: () => fields.shownLevels.map(({ addressField }) => fields.textOf(addressField)),
  }
}

it.each(platforms)(
  'from the bottom up on %s, a pick fills the levels above, and a change clears what was picked below',
  async platform => {
    const { fields, offers, pick, where, texts } = await anAddress(false, { country: 'Elsewhere' }, platform)
    expect(where('isIllegal')).toEqual([])
    expect(await offers('cityVillage', 't (up')).toMatchObject([{ label: 'Khet (Upper), Kafal' }])
    await pick('cityVillage', 'Banj')
    expect([texts(), where('isIllegal')]).toEqual([['Banjkot', 'Rampur', 'Lower District', 'Zanvaria'], []])
    fields.change('countyDistrict', 'Rampu')
    expect([texts(), where('isIllegal')]).toEqual([['', 'Rampu', 'Lower District', 'Zanvaria'], ['Block']])
    fields.change('cityVillage', 'A new hamlet')
    await pick('countyDistrict', 'Bura')
    expect([texts(), where('isIllegal')]).toEqual([['A new hamlet', 'Buransi', 'Lower District', 'Zanvaria'], []])
    await pick('countyDistrict', 'Dharapani')
    expect(where('isIllegal')).toEqual([])
  },
)

it.each([false, true])('a slip that is put right costs no level below (from the top down: %s)', async isTopDown => {
  const saved = { country: 'Zanvaria', stateProvince: 'Lower District', countyDistrict: 'Rampur' }
  const { fields, pick, type, texts, where } = await anAddress(isTopDown, saved)
  await pick('cityVillage', 'Banj')
  const before = texts()
  for (const [field, text] of Object.entries(saved)) {
    for (const typed of [`${text}z`, text]) fields.change(field, typed)
    expect([texts(), where('isIllegal')]).toEqual([before, []])
  }
  await pick('countyDistrict', 'Bura')
  for (const typed of ['Rampur ', 'rampur']) {
    await type('countyDistrict', typed)
    expect([texts().map(text => text.trim()), where('isIllegal')]).toEqual([before, []])
  }
})

it('a block is looked up although the village that was left before still is', async () => {
  const { type, texts, where } = await anAddress(false)
  await Promise.all([type('cityVillage', 'A new hamlet'), type('countyDistrict', 'rampur')])
  expect([texts(), where('isIllegal')]).toEqual([['A new hamlet', 'Rampur', 'Lower District', 'Zanvaria'], []])
})

it('a slip brings back no village of another block of the same name', async () => {
  const { fields, pick, texts } = await anAddress(false)
  await pick('cityVillage', 'Banj')
  const [block, district] = ['Rampur', 'Upper District'].map(name => ({ name, uuid: name, userGeneratedId: null }))
  const addressField = { ...block, parent: district } as AddressMatch
  fields.change('countyDistrict', 'Rampur')
  fields.addressFieldSelected('countyDistrict', { value: 'Rampur', label: 'Rampur', addressField })
  for (const typed of ['Rampurz', 'Rampur']) fields.change('countyDistrict', typed)
  expect(texts()).toEqual(['', 'Rampur', 'Upper District', 'Zanvaria'])
})

it('a village that is typed in full counts as picked where the list knows it once, and changes no level that was chosen', async () => {
  const { pick, type, texts, where } = await anAddress(false)
  await pick('cityVillage', 'Banj')
  await type('cityVillage', 'khet (upper) ')
  expect([texts(), where('isIllegal')]).toEqual([['Khet (Upper)', 'Kafal', 'Lower District', 'Zanvaria'], []])
  await type('cityVillage', 'Khet')
  expect([texts(), where('isIllegal')]).toEqual([['Khet', 'Kafal', 'Lower District', 'Zanvaria'], []])
  await type('countyDistrict', '')
  await type('cityVillage', 'peña')
  expect(texts()).toEqual(['Peña', 'Kafal', 'Lower District', 'Zanvaria'])
  await pick('countyDistrict', 'Bura')
  await type('cityVillage', 'Banjkot')
  expect(texts()).toEqual(['Banjkot', 'Buransi', 'Lower District', 'Zanvaria'])
  await pick('cityVillage', 'Banj')
  await type('cityVillage', 'Khet (Upper)')
  expect(texts()).toEqual(['Khet (Upper)', 'Kafal', 'Lower District', 'Zanvaria'])
})

it('from the top down, a strict level waits for the one above, and is searched under it', async () => {
  const { fields, offers, pick, where, texts } = await anAddress(true)
  expect(where('isReadOnly')).toEqual(['District', 'Block'])
  for (const [field, text] of Object.entries({ country: 'Z', stateProvince: 'L', countyDistrict: 'Ram' }))
    await pick(field, text)
  expect([where('isReadOnly'), (await offers('cityVillage', 'khet')).map(({ value }) => value)]).toEqual([
    [],
    ['Gwaldam Khet'],
  ])
  fields.change('country', 'Zanvari')
  expect([texts(), where('isReadOnly')]).toEqual([
    ['Zanvari', '', '', ''],
    ['District', 'Block'],
  ])
})

it('from the top down, what leads to a required level is required while that is locked', async () => {
  const saved = {
    country: 'Zanvaria',
    stateProvince: 'Lower District',
    countyDistrict: 'Rampur',
    cityVillage: 'Banjkot',
  }
  const { fields, pick, texts, where } = await anAddress(true, saved, undefined, 'cityVillage')
  expect(where('isRequired')).toEqual(['Village'])
  fields.change('countyDistrict', '')
  expect([texts()[3], where('isReadOnly'), where('isRequired')]).toEqual(['', ['Village'], ['Block', 'Village']])
  fields.change('country', '')
  expect(where('isRequired')).toEqual(['Country', 'Village'])
  await pick('country', 'Zan')
  expect(where('isRequired')).toEqual(['Block', 'Village'])
})

it('from the top down, a saved place is found by its whole name', async () => {
  const { offers } = await anAddress(true, {
    country: 'Zanvaria',
    stateProvince: 'Lower District',
    countyDistrict: 'Kafal',
  })
  expect((await offers('cityVillage', 'khet')).map(({ value }) => value)).toEqual(['Khet (Upper)'])
})

describe.each(platforms)('among many villages on %s', platform => {
  const addressHierarchyLevel = {
    levelId: 4,
    addressField: 'CITY_VILLAGE',
    name: 'Village',
    uuid: 'v',
    required: false,
  }
  async function offered(typed: string, villages: readonly string[], block?: AddressEntry) {
    const { page, device } = await aDesk({ platform })
    for (const [index, name] of villages.entries())
      await device.store.insertAddressHierarchy({
        addressHierarchyEntryId: 1000 + index,
        uuid: `${index}`,
        name,
        addressHierarchyLevel,
        parentId: block?.id,
      })
    const { data = [] } = await page.addressHierarchyService.search('cityVillage', typed, block?.uuid)
    return data.map(({ name }) => name)
  }

  it('offers all of one name once that is typed: no letter tells them apart', async () => {
    const villages = Array.from({ length: 60 }, (_, index) => (index % 2 ? 'Tilakpur' : 'Tilakpura'))
    expect(await offered('tilak', villages)).toHaveLength(20)
    expect(await offered('tilakpur', villages)).toEqual(Array(30).fill('Tilakpur'))
  })

  it('offers the one whose whole name is typed where more begin with that name', async () => {
    expect(await offered('tilakpur', [...Array(30).fill('TILAKPURA'), 'Tilakpur'])).toContain('Tilakpur')
  })

  it('offers the one whose whole name is typed, also in other scripts, where more hold that name', async () => {
    const villages = [...'कखगघचछजझटठडढणतथदधनपफबभम'].map(letter => `${letter}ीरामपुर`)
    expect(await offered('रामपुर', [...villages, 'रामपुर'])).toContain('रामपुर')
  })

  it('offers it within a block as well, where more begin with that name', async () => {
    const villages = Array.from({ length: 25 }, (_, index) => `Kot ${index}`)
    expect(await offered('kot', [...villages, 'Kot'], blocks[0])).toContain('Kot')
  })
})

it('offers first what begins with the letters, in whichever order a tablet gives the places', async () => {
  const { page } = await aDesk({ platform: 'android' })
  const data = ['Rampur', 'Purnia', 'Lampur', 'Purana'].map(name => ({ name, uuid: name, userGeneratedId: null }))
  vi.spyOn(page.androidDbService, 'searchAddress').mockResolvedValue({ data })
  const offered = await page.addressHierarchyService.search('cityVillage', 'pur')
  expect(offered.data?.map(({ name }) => name)).toEqual(['Purnia', 'Purana', 'Rampur', 'Lampur'])
})
