/** What the implementation demands of fields, by field id. */
export type FieldValidation = Readonly<Record<string, { readonly pattern: string; readonly errorMessage: string }>>

/** Attributes of an input whose text must have a configured form; none for a field without one. */
export function patternValidate(fieldValidation: FieldValidation | null | undefined, id: string) {
  const rule = fieldValidation?.[id]
  return rule ? { pattern: rule.pattern, title: rule.errorMessage, type: 'text' } : {}
}

/** Attributes of a text input that may be required: blanks alone don't fill it. */
export const nonBlank = (required: boolean | undefined) => ({ required, pattern: required ? '.*\\S.*' : undefined })

/** Give it as the `ref` of an input: its form is refused with the message while the condition does not hold. */
export const validateOn =
  (condition: unknown, message = 'Please enter a valid detail') =>
  (input: HTMLInputElement | null): void =>
    input?.setCustomValidity(condition ? '' : message)
