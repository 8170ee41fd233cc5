import { type FocusEvent, useRef } from 'react'
import { afterPress } from './afterPress'

/**
 * For the element around a field. What is typed passes through values that nobody means: a number that is corrected is
 * empty for a moment. What follows from a value must wait until `onLeave`, if one stood there when the field was entered.
 */
export function useEntry(hasValue: () => boolean, onLeave: () => void) {
  const stood = useRef<boolean | undefined>(undefined)
  return {
    isCorrection: () => stood.current === true,
    listeners: {
      onFocus: () => {
        stood.current ??= hasValue()
      },
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
        // A page that is put away takes the focus along, and brings it back.
        if (currentTarget.contains(relatedTarget) || currentTarget.contains(document.activeElement)) return
        stood.current = undefined
        // What appears or goes then must not move the button that is just being pressed.
        afterPress(onLeave)
      },
    },
  }
}
