/*
 * Builds one plain text that lists the names a configuration may refer to, from the dictionary,
 * the registries and one hospital. Concepts reach the text by two paths: those below the
 * observation templates as an indented tree, the others as single lines. Each list then becomes a
 * paragraph under its heading. Nothing is changed on the way, and only the accounts and the
 * properties come from the hospital passed in.
 */
import { groupBy } from '../../../app/common/util/groupBy'
import { conceptNamed, concepts } from '../hospital/dictionary'
import { daysIn, frequencies, medicines, routes, units } from '../hospital/dictionary/medicines'
import type { Hospital } from '../hospital/hospital'
import { locations } from '../hospital/locations'
import { addressLevels } from '../hospital/places'
import { programAttributeTypes } from '../hospital/programs/catalogue'
import { attributeTypes, identifierTypes, orderTypes, visitTypes } from '../hospital/registry'

interface Concept {
  readonly name: { readonly name: string }
  readonly datatype: { readonly name: string }
  readonly units?: string | null
  readonly answers: readonly Concept[]
  readonly setMembers: readonly Concept[]
}

const NO_DATA = 'N/A'
/**
 * The concept itself comes first, then its members at every depth. Like linesOf, this ends only if
 * no set contains itself.
 */
const membersBelow = (concept: Concept): Concept[] => [concept, ...concept.setMembers.flatMap(membersBelow)]
const namesOf = (all: readonly { readonly name?: string }[]) => all.map(({ name = '' }) => name)

/**
 * A coded concept reads "Name (Coded): Yes, No" and a numeric one "Name (Numeric, kg)". Without
 * datatype, units or answers the bare name is left, since empty parts join to nothing.
 */
function lineOf({ name, datatype, units, answers }: Concept): string {
  const kind = [datatype.name, units].filter(each => each && each !== NO_DATA).join(', ')
  const offered = answers.map(answer => answer.name.name).join(', ')
  return [name.name, kind && ` (${kind})`, offered && `: ${offered}`].join('')
}

/**
 * Each level of the recursion indents all lines below it once more, so a grandchild ends up four
 * spaces in.
 */
const linesOf = (concept: Concept): string[] => [
  lineOf(concept),
  ...concept.setMembers.flatMap(linesOf).map(line => `  ${line}`),
]

/** The names that a configuration may use here, as a text for whoever writes one. */
export function inventoryOf({ accounts, properties }: Hospital): string {
  const all = concepts as unknown as readonly Concept[]
  const templates = (conceptNamed('All Observation Templates') as unknown as Concept).setMembers
  // Compared by identity: a concept counts as listed only if the templates hold the very object
  // that is in the dictionary.
  const inTemplates = new Set(templates.flatMap(membersBelow))
  // Leaves out concepts with neither members nor a datatype.
  const others = all.filter(each => each.setMembers.length > 0 || each.datatype.name !== NO_DATA)
  const lists: Readonly<Record<string, readonly string[]>> = {
    'Templates of findings, with their concepts': templates.flatMap(linesOf),
    'Person attributes': attributeTypes.map(({ name, description }) => `${name}: ${description}`),
    'Program attributes': namesOf(programAttributeTypes),
    'Levels of the address, with their fields': addressLevels.map(({ name, field }) => `${name}: ${field}`),
    'Kinds of numbers, with their prefixes': identifierTypes.map(({ name, identifierSources: sources }) =>
      [name, ...sources.map(({ prefix }) => prefix)].join(', '),
    ),
    'Queries that list patients': Object.keys(properties).filter(name => name.includes('sqlSearch')),
    'Drugs, by their concepts': [...groupBy(medicines, ({ concept }) => concept)].map(
      ([concept, drugs]) => `${concept}: ${namesOf(drugs).join(', ')}`,
    ),
    'Units of doses': units.dose,
    'Units that are dispensed': units.dispensing,
    'Units of time': Object.keys(daysIn),
    Routes: routes,
    Frequencies: namesOf(frequencies),
    'Order types': namesOf(orderTypes),
    'Visit types': namesOf(visitTypes),
    'Login locations': namesOf(locations),
    Privileges: [...new Set(accounts.flatMap(({ privileges }) => privileges))].sort(),
    'Other concepts': others.filter(each => !inTemplates.has(each)).map(lineOf),
  }
  // Paragraphs follow the order in which the lists are written above. An empty list still shows
  // its heading.
  const paragraphs = Object.entries(lists).map(([head, lines]) => [head, ...lines.map(line => `  ${line}`)].join('\n'))
  return `${paragraphs.join('\n\n')}\n`
}
