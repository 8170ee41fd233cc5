/*
 * Cuts a record down to the fields that a custom representation lists. The text is first parsed
 * into nested maps, where null marks a plain field and an inner map the fields wanted below it;
 * the record is then walked along these maps. A malformed list or a field the record lacks ends in
 * a refusal with status 400.
 */
import { Refusal } from './refusal'

type Fields = Map<string, Fields | null>

/** What only some concepts have is left out of the others. */
const OF_SOME_CONCEPTS = new Set([
  ...['hiNormal', 'lowNormal', 'hiAbsolute', 'lowAbsolute', 'hiCritical', 'lowCritical'],
  ...['units', 'allowDecimal', 'displayPrecision', 'handler'],
])

const unknownField = (name: string) => new Refusal(400, `Unable to convert object into response content: [${name}]`)

/** Reads the field list of a custom representation, such as "(uuid,name:(uuid,name))". */
function parseFields(text: string, at: number): [Fields, number] {
  const fields: Fields = new Map()
  let name = ''
  let hasInner = false
  // Closes the field read so far. An empty name, as in "(uuid,)", is refused, but after an inner
  // list the name is blank because its entry is already stored.
  const keep = () => {
    if (!name.trim() && !hasInner) throw unknownField('')
    if (!hasInner) fields.set(name.trim(), null)
    name = ''
    hasInner = false
  }
  for (let place = at; place < text.length; place++) {
    const letter = text[place]
    if (letter === '(') {
      const [inner, end] = parseFields(text, place + 1)
      fields.set(name.trim().replace(/:$/, ''), inner)
      name = ''
      hasInner = true
      // Continues behind the inner list's closing bracket: in "custom:(uuid,name:(uuid))" the
      // inner call starts at 19 and returns 23, so the loop goes on at 24.
      place = end
    } else if (letter === ')') {
      keep()
      return [fields, place]
    } else if (letter === ',') keep()
    else name += letter
  }
  keep()
  return [fields, text.length]
}

function pick(value: unknown, fields: Fields): unknown {
  if (Array.isArray(value)) return value.map(item => pick(item, fields))
  if (typeof value !== 'object' || value === null) return value
  const record = value as Record<string, unknown>
  // A missing field is dropped if only some concepts have it; any other missing one is refused
  // below.
  const wanted = [...fields].filter(([name]) => name in record || !OF_SOME_CONCEPTS.has(name))
  const unknown = wanted.find(([name]) => !(name in record))
  if (unknown) throw unknownField(unknown[0])
  return Object.fromEntries(
    wanted.map(([name, inner]) => [name, inner ? pick(record[name] ?? null, inner) : (record[name] ?? null)]),
  )
}

/**
 * The record with the fields that a caller asked for with "v=custom:(…)"; any other representation is the whole record.
 */
export function represent(record: unknown, representation: string | undefined): unknown {
  if (!representation?.startsWith('custom:') || record === undefined) return record
  return pick(record, parseFields(representation, 'custom:('.length)[0])
}
