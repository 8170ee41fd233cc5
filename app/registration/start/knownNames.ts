import { among, type Known } from '../../common/appFramework/settings/settingNames'
import { getAddressColumnName } from '../search/searchConfig'
import type { Settings } from './settings'

const NAMES = ['givenName', 'middleName', 'familyName']

/** What the settings of the page may name. Without it a field, column or default is left out. */
export function knownNames({ addressLevels, patientConfiguration, regEncounterConfiguration }: Settings): Known {
  const { attributeTypes, identifierTypes } = patientConfiguration
  const attributes = attributeTypes.map(({ name }) => name)
  const levels = addressLevels.map(({ addressField }) => addressField)
  const sources = identifierTypes.flatMap(({ identifierSources }) => identifierSources ?? [])
  return {
    'address column': name => (levels.length ? Boolean(getAddressColumnName(addressLevels, name)) : undefined),
    'address field': among(levels),
    field: name => [...NAMES, 'registrationNumber', ...attributes, ...levels].includes(name),
    'kind of number': among(identifierTypes.map(({ name }) => name)),
    'level of the address': among(addressLevels.map(({ name }) => name)),
    'name or person attribute': name => [...NAMES, ...attributes].includes(name),
    'person attribute': among(attributes),
    'source of numbers with the prefix': among(sources.map(({ prefix }) => prefix)),
    'visit type': among(regEncounterConfiguration.getVisitTypesAsArray().map(({ name }) => name)),
  }
}
