type Fields = Map<string, Fields | null>

/** Reads the field list of a custom representation, such as "(uuid,name:(uuid,name))". */
function parseFields(text: string, at: number): [Fields, number] {
  const fields: Fields = new Map()
  let name = ''
  const keep = () => {
    if (name.trim()) fields.set(name.trim(), fields.get(name.trim()) ?? null)
    name = ''
  }
  for (let place = at; place < text.length; place++) {
    const letter = text[place]
    if (letter === '(') {
      const [inner, end] = parseFields(text, place + 1)
      fields.set(name.trim().replace(/:$/, ''), inner)
      name = ''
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
  return Object.fromEntries(
    [...fields].map(([name, inner]) => [name, inner ? pick(record[name] ?? null, inner) : (record[name] ?? null)]),
  )
}

/**
 * The record with the fields that a caller asked for with "v=custom:(…)"; any other representation is the whole record.
 */
export function represent(record: unknown, representation: string | undefined): unknown {
  if (!representation?.startsWith('custom:') || record === undefined) return record
  return pick(record, parseFields(representation, 'custom:('.length)[0])
}
