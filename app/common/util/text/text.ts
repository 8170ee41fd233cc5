/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Right-to-left letters would draw the numbers that follow them to their left. This is `<bdi>` for a plain text. */
export const isolated = (text: string): string => (RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text)

/**
 * Texts as they are compared: case makes no difference, and a value is one line. Keyboards write a letter with its mark
 * as one character or as two, and put joiners and marks of direction between letters, which nobody sees.
 */
export const fold = (text: string): string =>
  text
    .normalize('NFC')
    .replace(/\p{Cf}/gu, '')
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i')
    .replace(/ς/g, 'σ')
    .replace(/[\0\r\n]/g, ' ')

/** Whether a text holds what was typed to find it. A word that the keyboard has suggested comes with a blank. */
export const holds = (text: string, typed: string): boolean => fold(text).includes(fold(typed).trim())
