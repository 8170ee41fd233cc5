import type { ConfigFaults } from '../../common/page/configFaults'
import { placeIn } from '../../common/util/settingPlaces'
import type { Settings } from './settings'

interface Named {
  readonly fields?: readonly string[]
  readonly attributes?: readonly string[]
}

const FILE = 'registration/app.json'

/** Names that the server doesn't have leave a field, column or default out, so the person is told of them. */
export function tellUnknownNames(settings: Settings, faults: ConfigFaults): void {
  const { descriptor, patientConfiguration, regEncounterConfiguration } = settings
  const { attributeTypes, identifierTypes } = patientConfiguration
  const attributes = new Set(attributeTypes.map(({ name }) => name))
  const expect = (known: { has(name: string): boolean }, kind: string, path: string, names: readonly string[] = []) => {
    for (const name of names)
      if (!known.has(name)) faults.tell(`There is no ${kind} "${name}"`, placeIn(FILE, ['config', path]))
  }
  const valueAt = <T>(name: string) => descriptor.getConfigValue<T>(name) ?? undefined
  const oneOf = (name: string) => [valueAt<string>(name)].filter(value => value !== undefined)

  for (const [key, section] of Object.entries(valueAt<Record<string, Named>>('patientInformation') ?? {}))
    expect(attributes, 'person attribute', `patientInformation.${key}.attributes`, section.attributes)
  const defaults = valueAt<{ readonly defaults?: object }>('patientInformation')?.defaults ?? {}
  expect(attributes, 'person attribute', 'patientInformation.defaults', Object.keys(defaults))
  expect(attributes, 'person attribute', 'mandatoryPersonAttributes', valueAt('mandatoryPersonAttributes'))
  const { customAttributes } = valueAt<{ readonly customAttributes?: Named }>('patientSearch') ?? {}
  expect(attributes, 'person attribute', 'patientSearch.customAttributes.fields', customAttributes?.fields)
  const visitTypes = new Set(regEncounterConfiguration.getVisitTypesAsArray().map(({ name }) => name))
  if (visitTypes.size) expect(visitTypes, 'visit type', 'defaultVisitType', oneOf('defaultVisitType'))
  const prefixes = identifierTypes.flatMap(({ identifierSources }) =>
    (identifierSources ?? []).map(each => each.prefix),
  )
  expect(
    new Set(prefixes),
    'source of numbers with the prefix',
    'defaultIdentifierPrefix',
    oneOf('defaultIdentifierPrefix'),
  )
}
