/** Puts each value in the first place that bears its number: "{0} of {1}". */
export const format = (text: string, ...values: readonly unknown[]): string =>
  values.reduce<string>((filled, value, index) => filled.replace(`{${index}}`, () => String(value)), text)

/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')
