import { withoutAccents } from '../../../../util/text/text'

/**
 * What a person typed into a search field, to be found anywhere in a value. It is taken as it stands, save that the
 * first "%" is any one character and that parentheses may come with a backslash before them.
 */
export class TypedText {
  private readonly pieces: readonly string[]
  private readonly expression: RegExp

  constructor(typed: string) {
    const text = withoutAccents(typed).replace(/\\([()])/g, '$1')
    const wildcard = text.indexOf('%')
    this.pieces = wildcard < 0 ? [text] : [text.slice(0, wildcard), text.slice(wildcard + 1)]
    this.expression = new RegExp(this.pieces.map(piece => piece.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&')).join('.'), 'u')
  }

  isIn(value: string | null | undefined): boolean {
    return typeof value === 'string' && this.expression.test(withoutAccents(value))
  }

  /** For GLOB on folded texts, also on several of them in lines. */
  get glob(): string {
    return `*${this.pieces.map(piece => piece.replace(/[*?[]/g, '[$&]')).join('[^\n]')}*`
  }

  /**
   * For GLOB on texts that are kept as they came. It finds those that are the text, but of other scripts than the Latin
   * one only those that are spelled alike.
   */
  get globOfWhole(): string {
    return this.pieces.map(inAnyForm).join('?')
  }

  /** In the same way those that begin with the text. */
  get globOfStart(): string {
    return `${this.globOfWhole}*`
  }

  /** For GLOB on the same texts. It finds all that hold the text, and some that `isIn` refuses. */
  get globOfCandidates(): string {
    return this.pieces.every(piece => /^[ -~]*$/.test(piece)) ? `*${this.globOfStart}` : '*'
  }

  /** All groups of three characters in it. */
  get trigrams(): readonly string[] {
    return this.pieces.flatMap(piece => {
      const characters = Array.from(piece)
      return characters.slice(2).map((last, index) => `${characters[index]}${characters[index + 1]}${last}`)
    })
  }
}

/** All Latin letters with an accent. */
const ACCENTED = '\u00c0-\u024f\u1e00-\u1eff'

/** Letters that may stand there as one. */
const JOINED = /ae|oe|ss/

const inAnyForm = (text: string): string =>
  text
    .split(JOINED)
    .map(part => Array.from(part, characterInAnyForm).join(''))
    .join('*')

function characterInAnyForm(character: string): string {
  if ("' -".includes(character)) return '?'
  const upper = character.toUpperCase()
  return upper === character ? character.replace(/[*?[]/, '[$&]') : `[${character}${upper}${ACCENTED}]`
}
