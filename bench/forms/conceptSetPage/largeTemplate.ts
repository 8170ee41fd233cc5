/*
 * Builds a concept template of 40 alike groups, the observations saved for it, and the text of a
 * script with its rules. All three are tied together by names: a concept's name is also its uuid,
 * the saved records are derived by walking the template, and the rules address the same fields by
 * number.
 */
import type { ObservationRecord } from '../../../app/common/records/encounter'
import type { ConceptRecord } from '../../../app/common/records/metadata'

const GROUPS = 40
/**
 * A rule goes to every second group, so at most half the number of groups: the 20th is for group
 * 38 of 0 to 39.
 */
const RULES = 20
/**
 * A number and its mark count as one field, which makes 200.
 */
export const FIELDS = GROUPS * 5

/**
 * The extra properties come last, so they can replace a default such as the empty answers.
 */
const concept = (name: string, datatype: string, more = {}, conceptClass = 'Misc'): ConceptRecord => ({
  uuid: name,
  name: { name },
  names: [{ name, conceptNameType: 'FULLY_SPECIFIED' }],
  displayString: name,
  datatype: { name: datatype },
  conceptClass: { name: conceptClass },
  answers: [],
  ...more,
})
const set = (name: string, setMembers: readonly ConceptRecord[], conceptClass?: string) =>
  concept(name, 'N/A', { set: true, setMembers }, conceptClass)

const answers = ['Mild', 'Moderate', 'Severe', 'Gone'].map(name => concept(name, 'N/A'))
/**
 * A typed 120 is above normal but below the absolute limit, and 101.5 needs the decimals.
 */
const range = { units: 'mm', lowNormal: 60, hiNormal: 100, hiAbsolute: 500, allowDecimal: true }

/** A number with its mark, answer buttons, a text, a yes/no question and a date. */
const group = (at: number) =>
  set(`Group ${at}`, [
    set(
      `Field ${at}.0`,
      [concept(`Measure ${at}`, 'Numeric', range), concept(`Mark ${at}`, 'Boolean', {}, 'Abnormal')],
      'Concept Details',
    ),
    concept(`Field ${at}.1`, 'Coded', { answers }),
    concept(`Field ${at}.2`, 'Text'),
    concept(`Field ${at}.3`, 'Boolean'),
    concept(`Field ${at}.4`, 'Date'),
  ])

export const largeTemplate = set(
  'Large Template',
  Array.from({ length: GROUPS }, (_, at) => group(at)),
)

/**
 * By datatype. Sets have "N/A", which is missing here, so their records get no value. With 72 no
 * rule clears anything at first.
 */
const VALUES: Readonly<Record<string, unknown>> = {
  Numeric: 72,
  Coded: { uuid: 'Mild', name: 'Mild' },
  Text: 'Nothing unusual',
  Boolean: false,
  Date: '2024-03-05',
}

/**
 * Calls itself for the members, so the records nest just as the concepts do.
 */
const savedOf = ({ uuid, name, datatype, setMembers = [] }: ConceptRecord): ObservationRecord => ({
  uuid: `saved ${uuid}`,
  concept: { uuid, name: name.name },
  value: VALUES[(datatype as { name: string }).name],
  groupMembers: setMembers.map(savedOf),
})

export const savedObservation = savedOf(largeTemplate)

/** In every other group the number decides whether the yes/no question is asked. */
export const rulesScript = `Zanvik.ConceptSet.FormConditions.rules = {${Array.from({ length: RULES }, (_, rule) => {
  const at = rule * 2
  return `'Field ${at}.0': (_, values) => ({ [values['Measure ${at}'] > 100 ? 'disable' : 'enable']: ['Field ${at}.3'] })`
}).join(',\n')}}`
