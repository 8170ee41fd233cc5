// @vitest-environment node
import { expect, it } from 'vitest'
import { AttributeTypeMapper } from './attributeTypeMapper'
import { LOCAL_NAMES, PatientConfig, type PatientInformation } from './patientConfig'
import { RegistrationEncounterConfig } from './registrationEncounterConfig'

/**
 * Each name serves as the uuid too.
 */
const aConfig = (names: readonly string[], information?: PatientInformation) =>
  new PatientConfig(
    new AttributeTypeMapper().mapFromOpenmrsAttributeTypes(names.map(name => ({ uuid: name, name }))).attributeTypes,
    [],
    information,
  )
const namesOf = (types: readonly { name: string }[]) => types.map(({ name }) => name).join(' ')

// `b` is listed twice and goes to `second`, whose key comes before `first`, although its `order`
// is higher. `e` is hidden whatever `second` says, and `healthCenter` isn't placed at all. `d` and
// `b` come out as `b d`, in the order of the types. `f` counts as listed nowhere, since `defaults`
// is skipped, so the rows are `f g` and `h`.
it('places each attribute once: in the first section that lists it, or else in the rows', () => {
  const config = aConfig([...'abcdefgh', 'healthCenter', ...LOCAL_NAMES], {
    last: { attributes: ['a'] },
    second: { attributes: ['d', 'b', 'e', 'healthCenter'], order: 2 },
    first: { attributes: ['b', 'c'], order: 1 },
    empty: { attributes: ['unknown'] },
    hidden: { attributes: ['e'] },
    defaults: { attributes: ['f'] },
  })
  const sections = config
    .getOrderedPatientAttributesSections()
    .map(({ key, attributes }) => `${key}: ${namesOf(attributes)}`)
  expect(sections).toEqual(['first: c', 'second: b d', 'last: a'])
  expect(config.getPatientAttributesSections()).toMatchObject({ first: { attributes: [{ name: 'c' }] } })
  expect([config.customAttributeRows().map(namesOf), config.local().showNameField]).toEqual([['f g', 'h'], true])
})

// Without settings even `healthCenter` and the local names fill the rows. The middle name is
// missing, so the name field stays off.
it('has only rows without settings, and no local name without all of its parts', () => {
  const config = aConfig(['healthCenter', 'givenNameLocal', 'familyNameLocal'])
  expect(config.customAttributeRows().map(namesOf)).toEqual(['healthCenter givenNameLocal', 'familyNameLocal'])
  expect([config.getPatientAttributesSections(), config.getOrderedPatientAttributesSections()]).toEqual([undefined, []])
  expect(config.local()).toEqual({ showNameField: false })
})

// Both entries are for `ward`, and the later one counts. Within it the first name is taken, so
// `Field` is passed over; `desk` has no entry and gives null.
it("takes a location's usual visit type from its last mapping", () => {
  const config = new RegistrationEncounterConfig()
  const entry = (name: string) => ({ entity: { uuid: 'ward' }, mappings: [{ name }, { name: 'Field' }] })
  config.loginLocationToVisitTypeMap = { results: [entry('OPD'), entry('IPD')] }
  expect(['ward', 'desk'].map(uuid => config.getDefaultVisitType(uuid))).toEqual(['IPD', null])
})
