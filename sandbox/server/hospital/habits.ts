/**
 * What hospitals' servers do differently, because a module of the hospital's own may stand in front of the standard
 * parts. The app must be right with either value, so tests and the soak run with both. What every server does has no
 * switch: the sandbox simply does it.
 */
export interface Habits {
  /** A list without entries is answered as `null`. */
  readonly answersNullForEmptyLists: boolean
  /** Who asks for everything also gets the voided members of groups, and voided diagnoses. */
  readonly answersVoidedMembers: boolean
  /** An event feed without events has no body. */
  readonly answersNothingForNoEvents: boolean
  /**
   * An encounter that names no visit goes into the one that is open, and is refused if it lies before that; without one it
   * begins a visit that stays open, whatever its day. Posted again, it is looked for there alone. Otherwise it goes into a
   * visit of its own day.
   */
  readonly keepsToOpenVisit: boolean
  /** The status that says that a session has expired; older servers answer 403. */
  readonly refusesExpiredSessionWith: 401 | 403
  /** The status for somebody with a session who lacks a right; some servers answer as if there were no session. */
  readonly refusesMissingRightWith: 401 | 403
  /** An observation of blanks alone refuses the whole post, also one that is voided. */
  readonly refusesBlankTexts: boolean
  /** Newer servers say of each number where it lies, whatever was sent: HIGH, LOW or NORMAL. */
  readonly ratesNumbers: boolean
  /** A diagnosis with another comment is copied under a new identifier, as every edited observation is. */
  readonly copiesCommentedDiagnoses: boolean
  /**
   * Only a disposition that stands can be cancelled: otherwise a cancelled one is taken for a new one. Its notes are known
   * by their concepts, not by the identifiers that they bring.
   */
  readonly takesDispositionsByConcept: boolean
  /** A drug order that tells neither when it starts nor when it was activated begins with its encounter, not on arrival. */
  readonly startsDrugsWithEncounter: boolean
  /**
   * A drug that is taken goes on until the day that is asked for: until its revision starts, or until the `dateStopped`
   * of a stop. Otherwise it ends when the revision or stop is activated, and that is neither later than now nor before
   * its encounter.
   */
  readonly endsDrugsOnDayAskedFor: boolean
  /**
   * What is dated to an earlier day is judged as of then: a drug that has run out since can be revised or stopped, and a
   * new order is compared only with those that were active, also with one that has been stopped since. Older servers judge
   * as of now.
   */
  readonly judgesAsOfDay: boolean
  /**
   * Each save checks all drug orders of its encounter again, also those that it doesn't name: one whose unit or route has
   * been taken out since refuses it.
   */
  readonly checksOrdersAgain: boolean
  /** What a post ends is stored before what it orders. */
  readonly storesEndsFirst: boolean
}

/** The standard parts on their own. */
export const standardHabits: Habits = {
  answersNullForEmptyLists: false,
  answersVoidedMembers: false,
  answersNothingForNoEvents: true,
  keepsToOpenVisit: true,
  refusesExpiredSessionWith: 401,
  refusesMissingRightWith: 403,
  refusesBlankTexts: true,
  ratesNumbers: true,
  copiesCommentedDiagnoses: true,
  takesDispositionsByConcept: true,
  startsDrugsWithEncounter: false,
  endsDrugsOnDayAskedFor: false,
  judgesAsOfDay: true,
  checksOrdersAgain: true,
  storesEndsFirst: false,
}

/** A module in front that does everything the other way. */
export const otherHabits: Habits = {
  answersNullForEmptyLists: true,
  answersVoidedMembers: true,
  answersNothingForNoEvents: false,
  keepsToOpenVisit: false,
  refusesExpiredSessionWith: 403,
  refusesMissingRightWith: 401,
  refusesBlankTexts: false,
  ratesNumbers: false,
  copiesCommentedDiagnoses: false,
  takesDispositionsByConcept: false,
  startsDrugsWithEncounter: true,
  endsDrugsOnDayAskedFor: true,
  judgesAsOfDay: false,
  checksOrdersAgain: false,
  storesEndsFirst: true,
}

/** Those of a server whose starter doesn't choose: a whole run of tests can be played the other way. */
export const usualHabits = process.env.SANDBOX_HABITS === 'other' ? otherHabits : standardHabits
