/**
 * Tests of what an answer holds. A proxy or a network's login page answers any request with 200 and a text of its own.
 */

export const isPage = (data: unknown) => typeof data === 'string' && /^\s*<[!?a-z]/i.test(data)

export const isList = (data: unknown): data is readonly unknown[] => Array.isArray(data)

export const isRecord = (data: unknown): data is Readonly<Record<string, unknown>> =>
  typeof data === 'object' && data !== null && !isList(data)

/** What the server says when there is nothing to tell but that it is done. A gateway's notice is a record. */
export const isDone = (data: unknown) => !isRecord(data)

/** A record with a list under this name. */
export const hasList = (name: string) => (data: unknown) => isRecord(data) && isList(data[name])

/** A record that is empty or has a field of such a name: a gateway's `{"message": …}` is none. */
export const hasFieldsLike = (name: RegExp) => (data: unknown) =>
  isRecord(data) && (Object.keys(data).length === 0 || Object.keys(data).some(field => name.test(field)))

/** The record that has this identifier under this name. */
export const hasIdentifier = (name: string, uuid: string) => (data: unknown) => isRecord(data) && data[name] === uuid

/** A global property: a text, a number, a yes or no, or nothing when it is not set. */
export const isSetting = (data: unknown) => !isRecord(data) && !isList(data)
