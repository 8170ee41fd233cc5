const UUID = /^[\w-]{36,38}$/

/** Whether a text has the form of a record's identifier. */
export const isIdentifier = (text: string): boolean => UUID.test(text)
