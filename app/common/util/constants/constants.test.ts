// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { buildConstants } from './constants'

/**
 * A key without an entry gives null, as it does in the browser's storage.
 */
const constantsWith = (entries: Record<string, string>) => buildConstants({ getItem: key => entries[key] ?? null })

describe('constants', () => {
  it.each([
    [undefined, ''],
    ['', ''],
    ['emr.example.org', 'https://emr.example.org'],
    ['10.0.3.7', 'https://10.0.3.7'],
    ['2001:db8::7', 'https://[2001:db8::7]'],
  ])('forms the server addresses from the stored host %j', (host, base) => {
    // An undefined host stands for no entry at all, and '' for an entry that is empty; both must
    // lead to addresses without a host.
    const constants = constantsWith(host === undefined ? {} : { host })
    expect(constants.hostURL).toBe(base)
    expect(constants.zanvikEncounterUrl).toBe(`${base}/openmrs/ws/rest/v1/zanvikcore/zanvikencounter`)
    expect(constants.loggingUrl).toBe(`${base}/log/`)
    expect(constants.offlineZanvikEncounterUrl).toBe('/openmrs/ws/rest/v1/zanvikcore/zanvikencounter/')
  })

  it('asks for the encounter types of the stored login location, and starts with an unreadable entry too', () => {
    // The path with the login location is the last key of the map, because an object keeps such
    // text keys in the order in which they were written.
    const lastPath = (LoginInformation: string) =>
      Object.keys(constantsWith({ LoginInformation }).authenticatedReferenceDataMap).at(-1)
    expect(lastPath('{"currentLocation":{"uuid":"ward-7"}}')).toMatch(/entityUuid=ward-7$/)
    expect(lastPath('{}')).toMatch(/entityUuid=$/)
    // This JSON breaks off in the middle, so parsing throws, and the location falls back to an
    // empty text.
    expect(lastPath('{"currentLocation')).toMatch(/entityUuid=$/)
  })

  it('lists the reference data in the order of the download', () => {
    const { authenticatedReferenceDataMap, unAuthenticatedReferenceDataMap } = constantsWith({})
    expect(Object.values(unAuthenticatedReferenceDataMap)).toEqual(['LoginLocations', 'LocaleList'])
    const keys = Object.values(authenticatedReferenceDataMap)
    // The count and three samples, the first, the tenth and the last, show a shifted entry without
    // repeating the whole list.
    expect([keys.length, keys[0], keys[9], keys[21]]).toEqual([
      22,
      'IdentifierTypes',
      'PatientConfig',
      'LoginLocationToEncounterTypeMapping',
    ])
  })
})
