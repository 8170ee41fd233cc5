/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Right-to-left letters would draw the numbers that follow them to their left. This is `<bdi>` for a plain text. */
export const isolated = (text: string): string => (RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text)
