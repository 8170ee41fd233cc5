/** Puts a text into a field as if a person had done it, so that its owner hears of it. */
export function refill(field: HTMLInputElement, text: string | undefined): void {
  if (field.value === text) return
  // React looks for a change only where the field's own setter has not told it of one.
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field)
  field.dispatchEvent(new Event('change', { bubbles: true }))
}
