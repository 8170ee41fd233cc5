/*
 * Turns the tables of definitions into concept records when the module loads, and then finds them
 * by name, uuid or code. conceptNamed and build call each other: a concept's answers and members
 * are built before it is finished, and every record is kept in one map, so a concept named in
 * several places is the same object in all of them.
 */
import type { ConceptRecord } from '../../../../app/common/records/metadata'
import { uuidOf } from '../seed'
import { chronicCare } from './chronicCare'
import { consultation } from './consultation'
import { answer, type Definition, type Definitions } from './define'
import { investigations } from './investigations'
import { medicineConcepts } from './medicines'
import { observations } from './observations'
import { tuberculosis } from './tuberculosis'

/**
 * Names are shared by all tables; where two have the same one, the later table here wins.
 */
const definitions: Definitions = {
  ...observations,
  ...chronicCare,
  ...tuberculosis,
  ...consultation,
  ...investigations,
  ...medicineConcepts,
}
const built = new Map<string, ConceptRecord>()

/** The source of the codes that concepts have. */
export const CODES = 'org.openmrs.module.emrapi'
const CLASS_DESCRIPTIONS: Readonly<Record<string, string>> = { LabSet: 'Panels', LabTest: 'Tests' }

const named = (kind: string, name: string) => ({ uuid: uuidOf(kind, name), name, display: name })

/**
 * The full name must come first, since build takes the first entry as the concept's main name.
 */
function namesOf(concept: string, short: string | undefined) {
  const name = (text: string, conceptNameType: string | null) => ({
    uuid: uuidOf(`name ${conceptNameType}`, concept),
    display: text,
    name: text,
    locale: 'en',
    localePreferred: conceptNameType === 'FULLY_SPECIFIED',
    conceptNameType,
  })
  return [name(concept, 'FULLY_SPECIFIED'), ...(short ? [name(short, 'SHORT')] : [])]
}

/** With no more than the server tells of them unasked. */
function mappingsOf(concept: string, { code, codeName }: Definition) {
  // With a code of ADMIT this ends in "ADMIT (Admit to a ward)"; without a code the text is thrown
  // away.
  const display = `${CODES}: ${code}${codeName ? ` (${codeName})` : ''}`
  return code ? [{ uuid: uuidOf('mapping', concept), display }] : []
}

function build(name: string, definition: Definition): ConceptRecord {
  // Empty lists stand in for missing limits, so that each side reads as null further down.
  const { normal = [], critical = [], absolute = [], conceptClass, description } = definition
  const names = namesOf(name, definition.short)
  return {
    uuid: conceptUuid(name),
    display: name,
    displayString: name,
    name: names[0] as ConceptRecord['name'],
    names,
    datatype: named('datatype', definition.datatype),
    conceptClass: { ...named('concept class', conceptClass), description: CLASS_DESCRIPTIONS[conceptClass] ?? null },
    set: Boolean(definition.members),
    version: null,
    retired: false,
    descriptions: description
      ? [{ uuid: uuidOf('description', name), display: description, description, locale: 'en' }]
      : [],
    mappings: mappingsOf(name, definition),
    answers: (definition.answers ?? []).map(conceptNamed),
    setMembers: (definition.members ?? []).map(conceptNamed),
    attributes: [],
    ...(definition.handler ? { handler: definition.handler } : {}),
    ...(definition.datatype === 'Numeric'
      ? {
          units: definition.units || null,
          lowNormal: normal[0] ?? null,
          hiNormal: normal[1] ?? null,
          lowCritical: critical[0] ?? null,
          hiCritical: critical[1] ?? null,
          lowAbsolute: absolute[0] ?? null,
          hiAbsolute: absolute[1] ?? null,
          allowDecimal: !definition.wholeNumbers,
        }
      : {}),
  }
}

export const conceptUuid = (name: string): string => uuidOf('concept', name)

/** The concept of that name. A name that stands only among the answers of a question is a plain answer. */
export function conceptNamed(name: string): ConceptRecord {
  const known = built.get(name)
  if (known) return known
  // The record is stored only after build returns. That puts members and answers ahead of what
  // uses them, but a concept that contained itself, even through others, would recurse without
  // end.
  const concept = build(name, definitions[name] ?? answer())
  built.set(name, concept)
  return concept
}

// Has to run before the list and the uuid map below are made, as both are copies of what is built
// by then.
for (const name of Object.keys(definitions)) conceptNamed(name)

/** Every concept of the hospital, those that others are made of first. */
export const concepts: readonly ConceptRecord[] = [...built.values()]
const byUuid = new Map(concepts.map(concept => [concept.uuid, concept]))

/**
 * Unlike conceptNamed, builds nothing: an unknown name gives undefined.
 */
export const findConcept = (name: string): ConceptRecord | undefined => built.get(name)
/**
 * Searches the definitions, because a record holds its code only inside the display text of its
 * mapping.
 */
export const conceptsCoded = (code: string): readonly ConceptRecord[] =>
  Object.keys(definitions)
    .filter(name => definitions[name]?.code === code)
    .map(conceptNamed)
export const conceptByUuid = (uuid: string): ConceptRecord | undefined => byUuid.get(uuid)
