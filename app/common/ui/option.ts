import { holds, withoutAccents } from '../util/text/text'

/** Something a person can choose. */
export interface Option<T = string> {
  readonly value: T
  readonly label: string
  /** A few words beside the label in lists. */
  readonly note?: string
  readonly disabled?: boolean
}

/** A key among the options of one list, where a label may come twice. */
export const optionKey = (option: Option<unknown>, index: number) => `${index} ${option.label}`

/** The one option with this label. */
export function named<T>(options: readonly Option<T>[], text: string): Option<T> | undefined {
  const found = options.filter(
    ({ label, disabled }) => !disabled && withoutAccents(label) === withoutAccents(text.trim()),
  )
  return found.length === 1 ? found[0] : undefined
}

/** The options whose label holds the text. */
export function matching<T>(options: readonly Option<T>[], text: string): readonly Option<T>[] {
  return text.trim() ? options.filter(({ label }) => holds(label, text)) : options
}
