import { compareStructural, reaction } from 'mobx'

/** A form, or a section that holds one, which can be asked what has been entered. */
export interface Editable {
  /** Another one after each edit, and an equal one after anything else. Null while the form is not there. */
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
    // Notes that are opened, or a rule that runs again, change a node but not what it would save.
    { equals: compareStructural },
  )
