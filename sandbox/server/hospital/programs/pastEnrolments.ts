/*
 * Gives sample patients a history of programs by sending it through the same `enrol` and `update`
 * that other callers use, so it meets the same checks. `enrolSample` goes through the table, and
 * `enrolInThePast` turns names into identifiers and days into dates counted back from `today`.
 */
import type { Account } from '../accounts'
import { day, serverDate } from '../dates'
import type { Population } from '../people/population'
import { programAttributeTypes, programs, referrers } from './catalogue'
import type { Enrolments } from './enrolments'

/** An enrolment by the names of the catalogue. Times are days before the invented past ends. */
interface PastEnrolment {
  readonly program: string
  readonly since: number
  readonly states?: Readonly<Record<string, number>>
  readonly ended?: readonly [outcome: string, days: number]
}

/**
 * The keys are the numbers by which the population knows its people.
 */
const past: Readonly<Record<number, readonly PastEnrolment[]>> = {
  0: [
    {
      program: 'Safe Motherhood',
      since: 900,
      states: { 'Antenatal Care': 900, 'Postnatal Care': 720 },
      ended: ['Mother and Child Well', 640],
    },
    {
      program: 'Tuberculosis',
      since: 130,
      states: { 'Awaiting Sputum Result': 130, 'Intensive Phase': 100, 'Continuation Phase': 40 },
    },
  ],
  2: [{ program: 'Nutrition Support', since: 45 }],
}

export function enrolInThePast(
  enrolments: Enrolments,
  patient: string,
  { program: name, since, states = {}, ended }: PastEnrolment,
  user: Account,
  today: Date,
): void {
  const ago = (days: number) => serverDate(Number(today) - days * day)
  const program = programs.find(one => one.name === name)
  if (!program) throw new Error(`There is no program ${name}`)
  // One value for each attribute type, in the catalogue's order; a type added there in the middle
  // would shift these. The register number joins the first four characters of the enrolment's date
  // to its days, so 130 days ago ends in "/130".
  const values = [
    `${ago(since).slice(0, 4)}/${since}`,
    'Kamala Bisht',
    ago(since + 6).slice(0, 10),
    referrers[0]?.uuid,
    'A neighbour',
  ]
  const attributes = programAttributeTypes.map(({ uuid }, place) => ({ attributeType: { uuid }, value: values[place] }))
  // The states wait for the update, because `enrol` would take only the first.
  const { uuid } = enrolments.enrol({ patient, program: program.uuid, dateEnrolled: ago(since), attributes }, user)
  const stateNamed = (display: string) => ({
    uuid: program.allWorkflows[0]?.states.find(({ concept }) => concept.display === display)?.uuid ?? '',
  })
  // States must be listed from the oldest to the latest, as one that starts before its predecessor
  // is refused. Without `ended` no outcome is found, it stays undefined, and the update leaves the
  // enrolment open.
  const update = {
    states: Object.entries(states).map(([state, days]) => ({ state: stateNamed(state), startDate: ago(days) })),
    outcome: program.outcomesConcept.setMembers.find(({ display }) => display === ended?.[0])?.uuid,
    dateCompleted: ended && ago(ended[1]),
  }
  enrolments.update(uuid, update, user)
}

export function enrolSample(enrolments: Enrolments, population: Population, user: Account, today: Date): void {
  for (const [number, own] of Object.entries(past))
    for (const one of own) enrolInThePast(enrolments, population.uuidAt(Number(number)), one, user, today)
}
