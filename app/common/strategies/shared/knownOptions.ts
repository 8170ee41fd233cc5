import type { InputOptions, MasterLists } from '../../domain/orders/drugs/treatmentConfig'

type List = keyof MasterLists

const LISTS: readonly List[] = [
  'doseUnits',
  'routes',
  'frequencies',
  'durationUnits',
  'dosingInstructions',
  'dispensingUnits',
]

/**
 * The options without names that none of the lists has: the server would refuse an order with one, and a field that
 * offers only such names could not be filled in.
 */
export function knownOptions(
  options: InputOptions,
  lists: Partial<MasterLists>,
  tell: (reason: string, ...path: string[]) => void,
): InputOptions {
  const known = (list: List, name: string | undefined, ...path: string[]): string | undefined => {
    if (name === undefined || !lists[list]?.length || lists[list].some(each => each.name === name)) return name
    tell(`There is no "${name}" among the ${list}`, ...path)
    return undefined
  }
  const offered = LISTS.flatMap(list => {
    const names = options[list]?.filter(name => known(list, name, list))
    return names ? [[list, names.length || !options[list]?.length ? names : undefined]] : []
  })
  const ofForms = Object.entries(options.drugFormDefaults ?? {}).map(([form, { doseUnits, route }]) => [
    form,
    {
      doseUnits: known('doseUnits', doseUnits, 'drugFormDefaults', form, 'doseUnits'),
      route: known('routes', route, 'drugFormDefaults', form, 'route'),
    },
  ])
  return {
    ...options,
    ...Object.fromEntries(offered),
    drugFormDefaults: options.drugFormDefaults && Object.fromEntries(ofForms),
    defaultDurationUnit: known('durationUnits', options.defaultDurationUnit, 'defaultDurationUnit'),
    defaultInstructions: known('dosingInstructions', options.defaultInstructions, 'defaultInstructions'),
    frequencyDefaultDurationUnitsMap: options.frequencyDefaultDurationUnitsMap?.filter(({ defaultDurationUnit }) =>
      known('durationUnits', defaultDurationUnit, 'frequencyDefaultDurationUnitsMap'),
    ),
  }
}
