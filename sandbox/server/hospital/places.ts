import { uuidOf } from './seed'

/**
 * One level of the address hierarchy. Entries name its field by a constant, the list of levels by the field of a
 * patient's address.
 */
export interface AddressLevel {
  readonly levelId: number
  readonly name: string
  readonly field: string
  readonly constant: string
}

export interface AddressEntry {
  readonly id: number
  readonly uuid: string
  readonly name: string
  readonly code: string
  readonly level: AddressLevel
  readonly parent?: AddressEntry
}

export const addressLevels = [
  { levelId: 1, name: 'Country', field: 'country', constant: 'COUNTRY' },
  { levelId: 2, name: 'District', field: 'stateProvince', constant: 'STATE_PROVINCE' },
  { levelId: 3, name: 'Block', field: 'countyDistrict', constant: 'COUNTY_DISTRICT' },
  { levelId: 4, name: 'Village', field: 'cityVillage', constant: 'CITY_VILLAGE' },
] as const satisfies readonly AddressLevel[]

const villagesByBlock = {
  Rampur: ['Rampur', 'Banjkot', 'Dharapani', 'Gwaldam Khet', 'Nausera', 'Pipalchaur'],
  Kafalpani: ['Kafalgaon', 'Bhadaure', 'Mallakhet', 'Tallakhet', 'Chirbatiya'],
  'Deodar & Pangar': ['Deodarsain', 'Pangargaon', 'Himsera', 'Ghatwar'],
  Buransi: ['Buranskhal', 'Malla Burans', 'Dhungsera', 'Simalkhet', 'Jhulaghar'],
} as const

function buildEntries(): AddressEntry[] {
  const entries: AddressEntry[] = []
  const add = (name: string, code: string, level: AddressLevel, parent?: AddressEntry) => {
    const entry = { id: entries.length + 1, uuid: uuidOf('address', code), name, code, level, parent }
    entries.push(entry)
    return entry
  }
  const district = add('Lower District', '0801', addressLevels[1], add('Zanvaria', '08', addressLevels[0]))
  Object.entries(villagesByBlock).forEach(([blockName, villages], at) => {
    const block = add(blockName, `0801${at + 1}`, addressLevels[2], district)
    villages.forEach((village, place) => {
      add(village, `${block.code}${String(place + 1).padStart(2, '0')}`, addressLevels[3], block)
    })
  })
  return entries
}

export const addressEntries: readonly AddressEntry[] = buildEntries()
export const villages = addressEntries.filter(entry => entry.level.levelId === 4)
export const blocks = addressEntries.filter(entry => entry.level.levelId === 3)

/** The entry and all above it, itself first. */
export function chainOf(entry: AddressEntry): AddressEntry[] {
  return entry.parent ? [entry, ...chainOf(entry.parent)] : [entry]
}

/** The address fields of a place, as patients and locations carry them. */
export function addressOf(entry: AddressEntry): Record<string, string> {
  return Object.fromEntries(chainOf(entry).map(({ level, name }) => [level.field, name]))
}

/**
 * Patients and their records are handed out by block: a place reads its own block, a whole district all of its blocks.
 */
export function blocksOf(entry: AddressEntry): AddressEntry[] {
  const own = chainOf(entry).filter(({ level }) => level.levelId === 3)
  return own.length ? own : blocks.filter(block => chainOf(block).includes(entry))
}
