/** Letters with more than two forms: the Turkish i with and without its dot, the Greek s at the end of a word. */
const FORMS: Readonly<Record<string, string>> = { i: 'iIİı', σ: 'σΣς' }

/** Texts as they are compared: case makes no difference, and a value is one line. */
export const fold = (text: string): string =>
  text
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i')
    .replace(/ς/g, 'σ')
    .replace(/[\0\r\n]/g, ' ')

/**
 * What a person typed into a search field, to be found anywhere in a value. It is taken as it stands, save that the
 * first "%" is any one character and that parentheses may come with a backslash before them.
 */
export class TypedText {
  private readonly pieces: readonly string[]
  private readonly expression: RegExp

  constructor(typed: string) {
    const text = fold(typed).replace(/\\([()])/g, '$1')
    const wildcard = text.indexOf('%')
    this.pieces = wildcard < 0 ? [text] : [text.slice(0, wildcard), text.slice(wildcard + 1)]
    this.expression = new RegExp(this.pieces.map(piece => piece.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&')).join('.'), 'u')
  }

  isIn(value: string | null | undefined): boolean {
    return typeof value === 'string' && this.expression.test(fold(value))
  }

  /** For GLOB on folded texts, also on several of them in lines. */
  get glob(): string {
    return `*${this.pieces.map(piece => piece.replace(/[*?[]/g, '[$&]')).join('[^\n]')}*`
  }

  /** For GLOB on texts that are kept as they came. */
  get globInAnyCase(): string {
    return `*${this.pieces.map(piece => Array.from(piece, inAnyCase).join('')).join('?')}*`
  }

  /** All groups of three characters in it. */
  get trigrams(): readonly string[] {
    return this.pieces.flatMap(piece => {
      const characters = Array.from(piece)
      return characters.slice(2).map((last, index) => `${characters[index]}${characters[index + 1]}${last}`)
    })
  }
}

function inAnyCase(character: string): string {
  if (FORMS[character]) return `[${FORMS[character]}]`
  const upper = character.toUpperCase()
  if (upper === character || Array.from(upper).length > 1) return character.replace(/[*?[]/, '[$&]')
  return `[${character}${upper}]`
}
