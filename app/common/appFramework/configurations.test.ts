/*
 * These tests check how the reference data of a page is loaded and how its gaps are filled. The
 * first two put a stub in place of the source, so they fix exactly what is asked for and what
 * comes back. The last runs the same loading through a device and a sandbox server, online and as
 * the Chrome app.
 */
import { expect, it, vi } from 'vitest'
import { createServer } from '../../../sandbox/server'
import { aDevice } from '../../../tests/device/testDevice'
import { Configurations } from './configurations'

it('asks for what it does not hold yet, and answers what there is', async () => {
  const stored: Record<string, unknown> = {
    genderMap: { F: 'Female' },
    encounterConfig: { encounterTypes: { 'Patient Document': 'p' } },
    radiologyImpressionConfig: { results: [{ uuid: 'impression' }, { uuid: 'other' }] },
    labOrderNotesConfig: { results: [] },
    relationshipTypeMap: null,
  }
  const getConfigurations = vi.fn(async (names: readonly string[]) =>
    Object.fromEntries(names.map(name => [name, stored[name]])),
  )
  const configurations = new Configurations({
    configurationService: { getConfigurations },
    $zanvikTranslate: { translate: key => key },
  })
  // Nothing is loaded yet, so each answer is its substitute: both default sexes, an empty list,
  // and an encounter configuration without any types.
  expect([
    configurations.genderMap(),
    configurations.relationshipTypes(),
    configurations.encounterConfig().encounterTypes,
  ]).toEqual([{ F: 'Female', M: 'Male' }, [], undefined])

  await configurations.load(Object.keys(stored))
  // A name counts as held once its key is there, even with null as its value. So
  // relationshipTypeMap isn't asked for again, and of the three names only addressLevels reaches
  // the source.
  await configurations.load(['genderMap', 'relationshipTypeMap', 'addressLevels'])
  expect(getConfigurations).toHaveBeenLastCalledWith(['addressLevels'])
  expect(configurations.genderMap()).toEqual({ F: 'Female' })
  expect(configurations.encounterConfig().getPatientDocumentEncounterTypeUuid()).toBe('p')
  // Of two results the first is taken; an empty list of results gives an empty array instead of a
  // concept.
  expect([configurations.impressionConcept(), configurations.labOrderNotesConcept()]).toEqual([
    { uuid: 'impression' },
    [],
  ])
  expect(configurations.relationshipTypeMap()).toEqual({})
})

it('lets women and men be registered at a hospital that has named no sexes', async () => {
  // Text where a map belongs counts as missing, so the default names are used, and they pass
  // through the translation like configured ones.
  const configurations = new Configurations({
    configurationService: { getConfigurations: async () => ({ genderMap: '' }) },
    $zanvikTranslate: { translate: key => `${key} in French` },
  })
  await configurations.load(['genderMap'])
  expect(configurations.genderMap()).toEqual({ F: 'Female in French', M: 'Male in French' })
})

it.each(['online', 'chrome-app'] as const)(
  'does without what a hospital has written with a slip: %s',
  async platform => {
    const server = createServer({ patients: 1 })
    // The comma before the closing brace makes this invalid JSON, so neither property can be read
    // as a map.
    for (const name of ['mrs.genders', 'zanvik.relationshipTypeMap'])
      server.hospital.properties[name] = '{"provider": ["Doctor"],}'
    const device = await (await aDevice({ platform, server })).setUp('nurse')
    const { configurationService } = device.openPage()
    const configurations = new Configurations({
      configurationService,
      $zanvikTranslate: { translate: key => key },
    })
    await configurations.load(['genderMap', 'relationshipTypeMap'])
    expect([configurations.genderMap(), configurations.relationshipTypeMap()]).toEqual([{ F: 'Female', M: 'Male' }, {}])
  },
)
