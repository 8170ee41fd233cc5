import type { PatientForm } from './patient'

function plain(value: unknown): unknown {
  if (typeof value !== 'object' || value === null || value instanceof Date) return value
  if (Array.isArray(value)) return value.map(plain)
  const record: object = 'toRecord' in value && typeof value.toRecord === 'function' ? value.toRecord() : value
  const fields = Object.entries(record).filter(([, member]) => typeof member !== 'function')
  return Object.fromEntries(fields.map(([name, member]) => [name, plain(member)]))
}

/** What the form holds at this moment, as plain data: for the implementation's scripts and layouts. */
export const snapshotOf = (patient: PatientForm) => plain(patient) as Readonly<Record<string, unknown>>
