import type { EncounterTransaction } from '../../app/common/records/encounter'
import type { PatientProfile } from '../../app/common/records/patient'
import type { Received } from '../../sandbox/server/control/journal'
import { CALL } from './callHeader'
import { type Fact, factsOfEncounter, factsOfPatient } from './facts'

export const HARMS = ['lost', 'doubled', 'wrong patient', 'out of order'] as const

export interface Finding {
  readonly harm: (typeof HARMS)[number]
  readonly text: string
}

/** What must stand in a patient's records: for each subject the last change that was shown as saved. */
export type Recorded = ReadonlyMap<string, number>

/**
 * Where the records of one patient differ from what was recorded. Something that was taken back and still stands is a
 * lost change too, and so is a part of a change that is missing or another one's. `enteredFor` names the patient for whom
 * each change was entered, saved or not.
 */
export function compare(
  recorded: Recorded,
  facts: readonly Fact[],
  place: string,
  enteredFor: ReadonlyMap<number, string>,
): Finding[] {
  const subjects = new Set([...recorded.keys(), ...facts.map(({ subject }) => subject)])
  return [...subjects].flatMap(subject => {
    const stated = facts.filter(fact => fact.subject === subject)
    const found = stated.map(({ change }) => change)
    const foreign = stated.flatMap(fact => fact.foreign ?? [])
    const expected = recorded.get(subject)
    const text = `${subject}: ${expected ?? 'nothing'} was saved last, ${place} has ${found.join(' and ') || 'nothing'}`
    const isThere = expected === undefined ? found.length === 0 : found.includes(expected)
    const others = found.flatMap(change => enteredFor.get(change) ?? []).filter(uuid => !subject.startsWith(uuid))
    return [
      ...(isThere ? [] : [{ harm: 'lost', text } as const]),
      ...(foreign.length ? [{ harm: 'lost', text: `${text}, but with ${foreign.join(', ')}` } as const] : []),
      ...(found.length > 1 ? [{ harm: 'doubled', text } as const] : []),
      ...others.map(uuid => ({ harm: 'wrong patient', text: `${text}, entered for ${uuid}` }) as const),
    ]
  })
}

type Post = Pick<Received, 'path' | 'headers' | 'body' | 'status'>

export function factsOfPost({ path, body }: Pick<Post, 'path' | 'body'>): Fact[] {
  if (path.endsWith('/zanvikencounter')) return factsOfEncounter(body as EncounterTransaction)
  return path.includes('/patientprofile/') ? factsOfPatient((body as PatientProfile).patient) : []
}

/** The server must have no patient that it didn't have before, and that no save is known to have made. */
export function checkRegistered(posts: readonly Post[], expected: ReadonlySet<string>): Finding[] {
  return posts
    .filter(({ path, status }) => status === 200 && path.includes('/patientprofile/'))
    .map(({ body }) => (body as PatientProfile).patient)
    .filter(({ uuid }) => !expected.has(uuid))
    .map(({ uuid, person }) => ({ harm: 'doubled', text: `${uuid} is one more ${person.names?.[0]?.familyName}` }))
}

/**
 * Goes through what the server has stored, in the order in which it did: a later correction would hide these faults
 * from `compare`.
 * No page can keep the browser from repeating a post whose connection broke, so such a repeat counts only by what it
 * leaves in the end.
 */
export function checkArrivals(posts: readonly Post[]): Finding[] {
  const findings: Finding[] = []
  const newest = new Map<string, number>()
  const madeBy = new Map<string, string | undefined>()
  for (const post of posts.filter(({ status }) => status === 200)) {
    for (const { subject, change, isNew } of factsOfPost(post)) {
      const before = newest.get(subject) ?? 0
      if (change < before)
        findings.push({ harm: 'out of order', text: `${subject}: ${change} arrived after ${before}` })
      newest.set(subject, Math.max(before, change))
      if (!isNew) continue
      const record = `${subject}: ${change}`
      if (madeBy.has(record) && madeBy.get(record) !== post.headers[CALL])
        findings.push({ harm: 'doubled', text: `${record} was stored again` })
      madeBy.set(record, post.headers[CALL])
    }
  }
  return findings
}
