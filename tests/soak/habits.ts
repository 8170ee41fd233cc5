import { type Habits, otherHabits, standardHabits, usualHabits } from '../../sandbox/server/hospital/habits'
import { Dice } from '../../sandbox/server/hospital/seed'

const switches = Object.keys(standardHabits) as (keyof Habits)[]

/**
 * Of what servers do differently, this one does each thing in one way or the other, unless whoever starts the soak asks
 * for certain habits.
 */
export const habitsBy = (seed: number): Habits =>
  process.env.SANDBOX_HABITS
    ? usualHabits
    : Object.assign(
        {},
        ...switches.map(name => ({ [name]: new Dice(name, seed).pick([standardHabits, otherHabits])[name] })),
      )

/** What it does otherwise than the standard parts. */
export const unusual = (habits: Habits) =>
  switches.filter(name => habits[name] !== standardHabits[name]).map(name => `${name}: ${habits[name]}`)
