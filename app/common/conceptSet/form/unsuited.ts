import type { Concept } from '../../domain/conceptMapper'
import type { ConfigFaults } from '../../page/configFaults'
import { placeOf } from '../../util/settingPlaces'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import { isDetails, isSavedNode, nodesBelow, type SavedNode } from '../tree/treeNode'

type Suits = (node: SavedNode) => boolean

/** A small set that is one field holds what any of its members can hold. */
const conceptsOf = (node: SavedNode): Concept[] =>
  isDetails(node) ? node.groupMembers.map(({ concept }) => concept) : [node.concept]

const holds =
  (...types: readonly unknown[]): Suits =>
  node =>
    conceptsOf(node).some(({ dataType }) => types.includes(dataType))
const holdsAlone =
  (type: string): Suits =>
  node =>
    !isDetails(node) && node.concept.dataType === type
const isSet: Suits = node => !isDetails(node) && Boolean(node.concept.set)

/** Settings that are for some fields only, and for which. On any other they do nothing. */
const SUITED: { readonly [setting in keyof ConceptSettings]?: Suits } = {
  multiSelect: holdsAlone('Coded'),
  freeTextAutocomplete: holdsAlone('Text'),
  autocomplete: holds('Coded'),
  dropdown: holds('Coded'),
  stepper: holds('Numeric'),
  conciseText: holds('Text'),
  allowFutureDates: holds('Date', 'Datetime'),
  displayMonthAndYear: holds('Date'),
  grid: isSet,
  isTabular: isSet,
}

/** Tells of settings that a field of the form can't have. */
export function tellUnsuited(root: SavedNode, faults: ConfigFaults): void {
  for (const node of [root, ...nodesBelow(root)].filter(isSavedNode))
    for (const [setting, value] of Object.entries(node.conceptUIConfig))
      if (value && SUITED[setting]?.(node) === false)
        faults.tell(`"${node.concept.name}" can't have "${setting}"`, `${placeOf(node.conceptUIConfig)}.${setting}`)
}
