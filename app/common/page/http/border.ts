/** What the server's records look like on the way in, and on the way out. */

type Members = Record<string, unknown>

const isRecord = (value: unknown): value is Members =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The lists of the server's records, each with the record that every entry of it names, where there is one. */
const LISTS = new Map<string, string | undefined>([
  ['observations', 'concept'],
  ['groupMembers', 'concept'],
  ['additionalObs', 'concept'],
  ['orders', 'concept'],
  ['drugOrders', undefined],
  ['zanvikDiagnoses', undefined],
  ['providers', undefined],
  ['identifiers', undefined],
  ['addresses', undefined],
  ['attributes', 'attributeType'],
])

/** Texts by which records are told apart. */
const TEXTS = new Set(['patientUuid', 'freeTextAnswer'])

function settledList(value: unknown, named: string | undefined): unknown[] {
  const entries = Array.isArray(value) ? value.filter(isRecord) : []
  if (named) for (const entry of entries) if (!isRecord(entry[named])) entry[named] = { uuid: '' }
  return entries
}

/**
 * An answer as the rest of the app may rely on it: a list is a list, also where a server writes `null` for an empty one,
 * and each of its entries is a record. `data` has just been decoded and belongs to nobody yet, so it is changed in place.
 */
export function received(data: unknown): unknown {
  if (Array.isArray(data)) for (const entry of data) received(entry)
  else if (isRecord(data))
    // `for … in` takes as long as the decoding does, for every shape of record that is new.
    for (const name of Object.keys(data)) {
      if (LISTS.has(name)) data[name] = settledList(data[name], LISTS.get(name))
      if (TEXTS.has(name) && typeof data[name] !== 'string') data[name] = null
      received(data[name])
    }
  return data
}

const TIMES = new Set([
  ...['encounterDateTime', 'observationDateTime'],
  ...['scheduledDate', 'dateActivated', 'dateStopped', 'autoExpireDate'],
])

/**
 * Takes the whole second of the times in what is sent. The server's database keeps no more, and would take the rest for
 * an edit at the next save.
 */
export const inWholeSeconds = (name: string, value: unknown) =>
  TIMES.has(name) && typeof value === 'string' ? value.replace(/(T\d\d:\d\d:\d\d)\.\d+/, '$1.000') : value
