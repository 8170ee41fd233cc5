/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Right-to-left letters would draw the numbers that follow them to their left. This is `<bdi>` for a plain text. */
export const isolated = (text: string): string => (RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text)

/** Keyboards differ in how they write these, and many change a plain one into a typeset one by themselves. */
const APOSTROPHES = /[`\u00b4\u02bb\u02bc\u2018\u2019\u2032]/g
const HYPHENS = /[\u2010-\u2015\u2212]/g
const BLANKS = /[\0\s]/g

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
    .replace(APOSTROPHES, "'")
    .replace(HYPHENS, '-')
    .replace(BLANKS, ' ')

/** Accents of Latin, Greek and Cyrillic letters. The vowel signs of other scripts are not among them. */
const ACCENTS = /[\u0300-\u036f]/g

/** Text as it is compared while searching: accents make no difference, as on the server. */
export const withoutAccents = (text: string): string =>
  fold(text).normalize('NFD').replace(ACCENTS, '').normalize('NFC')

/**
 * Whether a text that the page has holds what was typed to find it, also one that the server has found. A word that the
 * keyboard has suggested comes with a blank.
 */
export const holds = (text: string, typed: string): boolean =>
  withoutAccents(text).includes(withoutAccents(typed).trim())
