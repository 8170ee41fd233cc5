import { holds, ofName } from '../util/text/text'

/** Something a person can choose. */
export interface Option<T = string> {
  readonly value: T
  readonly label: string
  /** The name by which it is found, where the label says more. */
  readonly foundBy?: string
  /** A few words beside the label in lists. */
  readonly note?: string
  readonly disabled?: boolean
}

/** A key among the options of one list, where a label may come twice. */
export const optionKey = (option: Option<unknown>, index: number) => `${index} ${option.label}`

/** Those of which the text is the whole name. Another name of an option counts only where it is no option's own. */
export function allNamed<T>(options: readonly Option<T>[], text: string): readonly Option<T>[] {
  const open = options.filter(({ disabled }) => !disabled)
  const own = ofName(open, text, ({ label }) => [label])
  return own.length > 0 ? own : ofName(open, text, ({ foundBy }) => (foundBy ? [foundBy] : []))
}

/** The one option of this name. */
export function named<T>(options: readonly Option<T>[], text: string): Option<T> | undefined {
  const [found, ...others] = allNamed(options, text)
  return others.length === 0 ? found : undefined
}

/** The options whose label holds the text. */
export function matching<T>(options: readonly Option<T>[], text: string): readonly Option<T>[] {
  return text.trim() ? options.filter(({ label }) => holds(label, text)) : options
}
