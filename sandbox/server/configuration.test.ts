// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { newAccounts } from './hospital/accounts'
import { conceptByUuid, findConcept } from './hospital/dictionary'
import { createServer } from './index'

const modules = ['home', 'clinical', 'registration']
const { app } = createServer({ patients: 0 })
const bundleOf = async (module: string) =>
  (await app.request(`/zanvik_config/openmrs/apps/${module}/${module}.json`)).json()
const readJson = (...path: string[]) => JSON.parse(readFileSync(join('zanvik_config/openmrs', ...path), 'utf8'))

/** Every member of a record at any depth, with its name. */
function* members(value: unknown): Generator<[string, unknown]> {
  if (typeof value !== 'object' || value === null) return
  for (const [name, member] of Object.entries(value)) {
    yield [name, member]
    yield* members(member)
  }
}
const named = (value: unknown, ...names: string[]) =>
  [...members(value)].filter(([name]) => names.includes(name)).flatMap(([, member]) => member as string[])

describe('the sample configuration', () => {
  it.each(modules)('of %s names only what the hospital has', async module => {
    const bundle = await bundleOf(module)
    const concepts = [
      ...named(bundle, 'conceptName', 'conceptNames', 'obsConcepts', 'yAxisConcepts'),
      ...named(bundle, 'conceptSetUI').flatMap(Object.keys),
    ]
    expect(concepts.filter(name => name !== 'defaults' && !findConcept(name))).toEqual([])

    const privileges = newAccounts().flatMap(account => account.privileges)
    expect(named(bundle, 'requiredPrivilege').filter(name => !privileges.includes(name))).toEqual([])

    const texts = readJson('i18n', module, 'locale_en.json')
    expect(named(bundle, 'translationKey', 'shortcutKey').filter(key => !texts[key])).toEqual([])
  })

  it('lays the override over its base, in which a null takes a member away', async () => {
    const { config } = (await bundleOf('registration'))['app.json']
    expect(config).toMatchObject({
      defaultVisitType: 'Field',
      patientInformation: { household: { title: 'Family and household', order: 1 } },
    })
    expect(Object.keys(config.fieldValidation)).toEqual(['registrationNumber', 'phoneNumber'])
  })

  it('has forms whose controls are bound to the concepts of the hospital', () => {
    const forms = readdirSync('zanvik_config/openmrs/forms').map(file => readJson('forms', file))
    const concepts = forms.flatMap(form => named(form, 'concept')) as unknown as { uuid: string; name: string }[]
    expect(concepts.length).toBeGreaterThan(30)
    expect(concepts.filter(({ uuid, name }) => conceptByUuid(uuid)?.name.name !== name)).toEqual([])
  })
})
