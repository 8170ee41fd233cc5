/*
 * Removes from the configured options the names that the server's lists do not have, and reports
 * each removal through `tell` with the path to the setting. The inner `known` judges a single
 * name, and the rest applies it to lists, form defaults and single defaults. The result is a new
 * object; `options` is left as it was.
 */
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

/**
 * The options without names that none of the lists has: the server would refuse an order with one, and a field that
 * offers only such names could not be filled in.
 */
export function knownOptions(
  options: InputOptions,
  lists: Lists,
  tell: (reason: string, ...path: string[]) => void,
): InputOptions {
  // Returns the name if it may stay, otherwise undefined, so it serves both as a value and as a
  // filter. When a list is missing or empty there is nothing to compare with, and the name stays.
  // Entries without a `name` are compared by `label`.
  const known = (list: List, name: string | undefined, ...path: string[]): string | undefined => {
    const names = lists[list]?.map(each => ('name' in each ? each.name : each.label))
    if (name === undefined || !names?.length || names.includes(name)) return name
    tell(`There is no "${name}" among the ${list}`, ...path)
    return undefined
  }
  // If the lists have `Oral` alone, routes of `Oral` and `X` become `Oral`, while `X` by itself
  // becomes undefined instead of an empty list. A list configured as empty stays empty, and one
  // not configured gets no entry.
  const offered = LISTS.flatMap(list => {
    const names = options[list]?.filter(name => known(list, name, list))
    return names ? [[list, names.length || !options[list]?.length ? names : undefined]] : []
  })
  // A form keeps its entry even when both of its names are dropped.
  const ofForms = Object.entries(options.drugFormDefaults ?? {}).map(([form, { doseUnits, route }]) => [
    form,
    {
      doseUnits: known('doseUnits', doseUnits, 'drugFormDefaults', form, 'doseUnits'),
      route: known('routes', route, 'drugFormDefaults', form, 'route'),
    },
  ])
  // The order matters: `offered` comes after `options`, so that its undefined values replace the
  // original lists.
  return {
    ...options,
    routesToMakeDoseSectionNonMandatory: options.routesToMakeDoseSectionNonMandatory?.filter(route =>
      known('routes', route, 'routesToMakeDoseSectionNonMandatory'),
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
