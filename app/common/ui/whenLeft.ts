import type { FocusEvent } from 'react'
import { afterPress } from './afterPress'

/** For the `onBlur` of the element around a field with its buttons: runs once the focus has left them all. */
export const whenLeft =
  (act: () => void) =>
  ({ currentTarget, relatedTarget }: FocusEvent): void => {
    // A page that is put away takes the focus along, and brings it back.
    if (currentTarget.contains(relatedTarget) || currentTarget.contains(document.activeElement)) return
    // What appears or goes then must not move the button that is just being pressed.
    afterPress(act)
  }
