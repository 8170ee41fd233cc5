/** Makes an element's identifier of a title or a name. */
export const toValidId = (text: string): string => text.replace(/\s/g, '-')

/**
 * Names and numbers that are copied from elsewhere bring blanks that don't break and marks of direction. Nobody sees them,
 * but they fail a configured form, and the server doesn't find the text without them.
 */
export const asSeen = (text: string): string =>
  text.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '').replace(/[^\S\n]/g, ' ')

/** As it is saved: a tablet's keyboard puts a blank after a word. What is no text stays as it is. */
export const withoutBlanks = <T>(value: T): T => (typeof value === 'string' ? (asSeen(value).trim() as T) : value)

/** Puts each value in the first place that bears its number: "{0} of {1}". */
export const format = (text: string, ...values: readonly unknown[]): string =>
  values.reduce<string>((filled, value, index) => filled.replace(`{${index}}`, () => String(value)), text)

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

/**
 * What many leave out when they type: accents of Latin, Greek and Cyrillic letters, vowels, hamzas and stretching of
 * Arabic ones, the dot below Devanagari ones. The vowel signs of other scripts are not among them.
 */
const ACCENTS = /[\u0300-\u036f\u0640\u064b-\u065f\u0670\u093c]/g

/** Letters whose mark is a part of them, or that keyboards lack, and what is typed in their place. */
const PLAIN_LETTERS: Readonly<Record<string, string>> = {
  ...{ đ: 'd', ł: 'l', ø: 'o', æ: 'ae', œ: 'oe', ß: 'ss' },
  ...{ '\u0629': '\u0647', '\u0649': '\u064a', '\u06cc': '\u064a', '\u06a9': '\u0643' },
}
const MARKED_LETTERS = new RegExp(`[${Object.keys(PLAIN_LETTERS).join('')}]`, 'g')

/** Text as it is compared while searching: accents make no difference, as on the server. */
export const withoutAccents = (text: string): string =>
  fold(text)
    .normalize('NFD')
    .replace(ACCENTS, '')
    .replace(MARKED_LETTERS, letter => PLAIN_LETTERS[letter] ?? letter)
    .normalize('NFC')

/**
 * Whether a text that the page has holds what was typed to find it, also one that the server has found. A word that the
 * keyboard has suggested comes with a blank.
 */
export const holds = (text: string, typed: string): boolean =>
  withoutAccents(text).includes(withoutAccents(typed).trim())

/**
 * Those whose whole name was typed. Accents count only among names that nothing else tells apart, such as "avó" and
 * "avô", a grandmother and a grandfather.
 */
export function ofName<T>(all: readonly T[], typed: string, namesOf: (one: T) => readonly string[]): readonly T[] {
  const alike = (spelling: (text: string) => string) => (one: T) =>
    namesOf(one).some(name => spelling(name) === spelling(typed.trim()))
  const found = all.filter(alike(withoutAccents))
  const spelled = found.filter(alike(fold))
  return spelled.length > 0 ? spelled : found
}
