import { createServer } from '../../sandbox/server'
import { clock } from '../../sandbox/server/hospital/dates'
import type { Habits } from '../../sandbox/server/hospital/habits'
import type { Way } from './way'

export const PATIENTS = 24
/** In milliseconds: more than all the time for which a device of one round is switched off. */
const AHEAD = 600_000

/** The same hospital each time: a device that was set up with one goes on with another. */
export const aHospital = ({ served }: Way, habits?: Habits) =>
  createServer({ patients: PATIENTS, patientsPerFile: 3, habits, ...served })

/**
 * While a device is switched off, time passes for its hospital too. One clock serves the hospitals of all rounds, so it
 * is ahead of every device from the beginning.
 */
export function letTimePass(): void {
  clock.now = () => new Date(Date.now() + AHEAD)
}
