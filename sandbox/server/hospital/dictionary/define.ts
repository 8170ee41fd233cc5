/** A concept as written down in the tables beside this file; members and answers are named. */
export interface Definition {
  /**
   * 'Numeric' is the one value that the index treats apart: only then do units and limits reach
   * the record.
   */
  readonly datatype: string
  readonly conceptClass: string
  readonly short?: string
  readonly description?: string
  readonly units?: string
  /**
   * Low and high limit; null leaves a side open, so [null, 2] means at most 2.
   */
  readonly normal?: readonly [number | null, number | null]
  readonly critical?: readonly [number | null, number | null]
  readonly absolute?: readonly [number | null, number | null]
  readonly wholeNumbers?: boolean
  readonly handler?: string
  readonly answers?: readonly string[]
  /**
   * Being present at all makes the concept a set, even with an empty list.
   */
  readonly members?: readonly string[]
  readonly code?: string
  /** Of the code, in the source that it is from. Not every code has one. */
  readonly codeName?: string
}

export type Definitions = Readonly<Record<string, Definition>>
type More = Partial<Definition>

/**
 * What the caller gives is spread last and so wins over the default class, which is how
 * numeric(..., { conceptClass: 'LabTest' }) gets its own.
 */
const question = (datatype: string, more: More = {}): Definition => ({ datatype, conceptClass: 'Misc', ...more })

export const text = (more?: More) => question('Text', more)
export const date = (more?: More) => question('Date', more)
export const dateTime = (more?: More) => question('Datetime', more)
export const yesNo = (more?: More) => question('Boolean', more)
export const answer = (conceptClass = 'Misc', more?: More) => question('N/A', { conceptClass, ...more })
export const coded = (answers: readonly string[], more?: More) => question('Coded', { answers, ...more })
export const complex = (handler: string, more?: More) => question('Complex', { handler, ...more })
export const set = (members: readonly string[], conceptClass = 'ConvSet', more?: More) =>
  question('N/A', { conceptClass, members, ...more })
/**
 * Limits left out stay undefined here and become null in the record.
 */
export const numeric = (units: string, normal?: Definition['normal'], absolute?: Definition['absolute'], more?: More) =>
  question('Numeric', { units, normal, absolute, ...more })
