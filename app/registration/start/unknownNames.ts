import type { AppDescriptor } from '../../common/appFramework/appDescriptor'
import type { ConfigFaults } from '../../common/page/configFaults'
import { placeIn } from '../../common/util/settingPlaces'
import { getAddressColumnName } from '../search/searchConfig'
import type { Settings } from './settings'

const FILE = 'registration/app.json'

/** The names in a setting, which is one of them, a list, or a record by them. */
function namesAt(descriptor: AppDescriptor, path: string): readonly string[] {
  const [first = '', ...rest] = path.split('.')
  const value = rest.reduce<unknown>(
    (holder, name) => (holder as Record<string, unknown> | null | undefined)?.[name],
    descriptor.getConfigValue(first),
  )
  if (typeof value === 'string') return [value]
  return Array.isArray(value) ? value : Object.keys(value ?? {})
}

/** Names that the server doesn't have leave a field, column or default out, so the person is told of them. */
export function tellUnknownNames(settings: Settings, faults: ConfigFaults): void {
  const { addressLevels, descriptor, patientConfiguration, regEncounterConfiguration } = settings
  const { attributeTypes, identifierTypes } = patientConfiguration
  const expect = (kind: string, isKnown: (name: string) => unknown, ...paths: string[]) => {
    for (const path of paths)
      for (const name of namesAt(descriptor, path))
        if (!isKnown(name)) faults.tell(`There is no ${kind} "${name}"`, placeIn(FILE, ['config', path]))
  }
  const isAttribute = (field: string) => attributeTypes.some(({ name }) => name === field)
  const isLevel = (field: string) => addressLevels.some(({ addressField }) => addressField === field)
  const isName = (field: string) => ['givenName', 'middleName', 'familyName'].includes(field)
  const isColumn = (column: string) => getAddressColumnName(addressLevels, column)
  const sections = namesAt(descriptor, 'patientInformation').filter(name => name !== 'defaults')

  expect('person attribute', isAttribute, ...sections.map(name => `patientInformation.${name}.attributes`))
  expect('person attribute', isAttribute, 'patientInformation.defaults', 'mandatoryPersonAttributes', 'readOnlyFields')
  expect('person attribute', isAttribute, 'patientSearch.customAttributes.fields')
  expect('person attribute', isAttribute, 'patientSearchResults.personAttributes.fields')
  expect('address field', isColumn, 'patientSearch.address.field', 'patientSearchResults.address.fields')
  expect('address field', isLevel, 'addressHierarchy.strictAutocompleteFromLevel')
  expect('level of the address', level => addressLevels.some(({ name }) => name === level), 'prepopulateFields')
  expect('field', field => isName(field) || isAttribute(field), 'autoCompleteFields')
  const isField = (field: string) => isName(field) || isAttribute(field) || isLevel(field)
  expect('field', field => isField(field) || field === 'registrationNumber', 'fieldValidation')

  const visitTypes = regEncounterConfiguration.getVisitTypesAsArray()
  if (visitTypes.length) expect('visit type', type => visitTypes.some(({ name }) => name === type), 'defaultVisitType')
  const sources = identifierTypes.flatMap(({ identifierSources }) => identifierSources ?? [])
  const isPrefix = (text: string) => sources.some(({ prefix }) => prefix === text)
  expect('source of numbers with the prefix', isPrefix, 'defaultIdentifierPrefix')
}
