import { reaction } from 'mobx'

/** A form, or a section that holds one, which can be asked what it would save. */
export interface Editable {
  /** Reading it follows everything that a person can enter. Null while the form is not there. */
  readonly entered: object | null
}

/**
 * Tells of each edit of a form for as long as none is known. Saved values that come into it late are no edit. Answers
 * what ends the watch.
 */
export const watchEdits = (form: Editable, isKnown: () => boolean, onEdited: () => void): (() => void) =>
  reaction(
    () => (isKnown() ? null : form.entered),
    (entered, before) => {
      if (entered && before) onEdited()
    },
  )
