/** Puts each value in the first place that bears its number: "{0} of {1}". */
export const format = (text: string, ...values: readonly unknown[]): string =>
  values.reduce<string>((filled, value, index) => filled.replace(`{${index}}`, () => String(value)), text)

/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Right-to-left letters would draw the numbers that follow them to their left. This is `<bdi>` for a plain text. */
export const isolated = (text: string): string => (RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text)
