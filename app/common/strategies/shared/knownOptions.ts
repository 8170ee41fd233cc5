import type { InputOptions, TreatmentSettings } from '../../domain/orders/drugs/treatmentConfig'

type Lists = Pick<TreatmentSettings, (typeof LISTS)[number]>
type List = keyof Lists

const LISTS = [
  'doseUnits',
  'routes',
  'frequencies',
  'durationUnits',
  'dosingInstructions',
  'dispensingUnits',
  'doseFractions',
] as const

/** The names in the options that none of the lists has. */
export function namesMissingIn(options: InputOptions, lists: Lists): readonly string[] {
  const missing: string[] = []
  knownOptions(options, lists, name => missing.push(name))
  return missing
}

/**
 * The options without names that none of the lists has: the server would refuse an order with one, and a field that
 * offers only such names could not be filled in. `words` are what the server calls them in the user's language.
 */
export function knownOptions(
  options: InputOptions,
  lists: Lists,
  tell: (name: string, list: string, ...path: string[]) => void,
  words: ReadonlyMap<string, string> = new Map(),
): InputOptions {
  const known = (list: List, given: string | undefined, ...path: string[]): string | undefined => {
    const names = lists[list]?.map(each => ('name' in each ? each.name : each.label))
    if (given === undefined || !names?.length || names.includes(given)) return given
    const word = words.get(given)
    if (word !== undefined && names.includes(word)) return word
    tell(given, list, ...path)
    return undefined
  }
  const offered = LISTS.flatMap(list => {
    const names = options[list]?.flatMap(name => known(list, name, list) ?? [])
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
    routesToMakeDoseSectionNonMandatory: options.routesToMakeDoseSectionNonMandatory?.flatMap(
      route => known('routes', route, 'routesToMakeDoseSectionNonMandatory') ?? [],
    ),
    ...Object.fromEntries(offered),
    drugFormDefaults: options.drugFormDefaults && Object.fromEntries(ofForms),
    defaultDurationUnit: known('durationUnits', options.defaultDurationUnit, 'defaultDurationUnit'),
    defaultInstructions: known('dosingInstructions', options.defaultInstructions, 'defaultInstructions'),
    frequencyDefaultDurationUnitsMap: options.frequencyDefaultDurationUnitsMap?.filter(({ defaultDurationUnit }) =>
      known('durationUnits', defaultDurationUnit, 'frequencyDefaultDurationUnitsMap'),
    ),
  }
}
