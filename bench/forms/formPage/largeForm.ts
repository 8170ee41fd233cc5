/*
 * Makes a form definition out of counters, and the observations an earlier visit would have saved
 * for it. Sections hold parts and parts hold fields, whose kind depends on their row. The
 * observations are not read from the form but counted in the same order, so ids, kinds and sizes
 * have to stay in step between the two.
 */
import type { FormDefinition, FormObservation } from '../../../app/components/zanvik-form-controls/src'

type Control = FormDefinition['controls'][number]

const SECTIONS = 10
const PARTS = 4
/**
 * Equal to the number of kinds. The fields choose their kind by that number and the saved values
 * by this one, so a change to one alone would mix up the values.
 */
const FIELDS = 5

const answers = ['None', 'Slight', 'Moderate', 'Severe'].map(name => ({
  uuid: `answer-${name}`,
  name: { display: name },
  displayString: name,
}))
const options = [
  { name: 'Yes', value: true },
  { name: 'No', value: false },
]

/** The usual kinds of fields in turns, each with what an earlier visit saved. */
const kinds: readonly (readonly [datatype: string, value: unknown, more?: Partial<Control>])[] = [
  ['Numeric', 72, { units: '/min', lowNormal: 60, hiNormal: 100, hiAbsolute: 250 }],
  ['Coded', answers[1], {}],
  ['Text', 'As before', {}],
  ['Boolean', false, { options }],
  ['Date', '2026-12-01', {}],
]

/** Every second part sums up its numbers in a script, and hides a field by the result. */
const script = (part: number) => `form => {
  const pulse = Number(form.get('Field ${part}.0').getValue())
  form.get('Field ${part}.2').setValue(pulse > 100 ? 'High: ' + pulse : 'Usual: ' + pulse)
  form.get('Field ${part}.4').setHidden(pulse > 200)
}`

/**
 * Everything stands in one column. Rows 0 and 5 take notes, which within a part means its first
 * field.
 */
const place = (row: number) => ({ location: { row, column: 0 }, notes: row % 5 === 0 })

/**
 * The part is counted over the whole form, from 0 to 39. Part 3, row 2 becomes "Field 3.2" with
 * the id 1017 and is a text.
 */
function field(part: number, row: number): Control {
  const [datatype = '', , more] = kinds[row % kinds.length] ?? []
  const name = `Field ${part}.${row}`
  return {
    id: String(1000 + part * FIELDS + row),
    type: 'obsControl',
    label: { value: name },
    properties: place(row),
    concept: { name, uuid: `concept-${name}`, datatype, answers },
    events: row === 0 && part % 2 === 0 ? { onValueChange: script(part) } : undefined,
    ...more,
  }
}

/**
 * Serves for sections and parts alike. Their ids run from 1 to 10 and from 100 to 139, clear of
 * the fields' 1000 to 1199.
 */
const section = (id: number, row: number, name: string, controls: Control[]): Control => ({
  id: String(id),
  type: 'section',
  label: { value: name },
  properties: place(row),
  controls,
})

const list = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index))

/** 200 fields in nested sections, with 20 scripts. */
export const largeForm: FormDefinition = {
  name: 'Large',
  version: '1',
  controls: list(SECTIONS, number =>
    section(
      1 + number,
      number,
      `Section ${number}`,
      list(PARTS, part =>
        section(
          100 + number * PARTS + part,
          part,
          `Part ${number}.${part}`,
          list(FIELDS, row => field(number * PARTS + part, row)),
        ),
      ),
    ),
  ),
}

/**
 * The path ends in the id of the field it belongs to. Index 17 gives 1017, which is "Field 3.2",
 * and 17 % 5 = 2 picks the text "As before".
 */
export const savedObservations: readonly FormObservation[] = list(SECTIONS * PARTS * FIELDS, index => ({
  uuid: `saved-${index}`,
  formNamespace: 'Zanvik',
  formFieldPath: `Large.1/${1000 + index}-0`,
  concept: { uuid: `concept-${index}` },
  value: kinds[index % FIELDS]?.[1],
}))
