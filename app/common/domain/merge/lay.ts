/** Each lays one entry of a newer save over a list, so that the list keeps what the entry doesn't name. */
export type Lay<T> = (entries: readonly T[], newer: T) => readonly T[]

/** The list with `next` in the place of `old`, or at its end when there is no such entry. */
export const replaced = <T>(entries: readonly T[], old: T | undefined, ...next: readonly T[]): readonly T[] =>
  old === undefined ? [...entries, ...next] : entries.flatMap(entry => (entry === old ? next : [entry]))
