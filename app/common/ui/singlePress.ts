import type { MouseEvent as Press } from 'react'

const [SOON, NEAR] = [500, 30]

/** The last two presses, wherever they were. */
let [last, before]: (MouseEvent | undefined)[] = []

window.addEventListener(
  'click',
  press => {
    before = last
    last = press
  },
  { capture: true },
)

/** Between the presses of a double one nobody types or chooses anything. */
window.addEventListener('input', () => (last = undefined), { capture: true })

function isSecond({ clientX, clientY, detail, timeStamp }: MouseEvent): boolean {
  const isFromKeyboard = detail === 0
  if (!before || isFromKeyboard) return false
  return timeStamp - before.timeStamp < SOON && Math.hypot(clientX - before.clientX, clientY - before.clientY) < NEAR
}

/**
 * Whether the last press is the second of a double Enter, which must not submit a form that the first has led into. The
 * browser presses a form's button for an Enter in one of its fields.
 */
export const isSecondEnter = (): boolean =>
  last?.detail === 0 && before?.detail === 0 && last.timeStamp - before.timeStamp < SOON

/** Enter pressed twice on one button. A quick hand may well go on to another one by then. */
const isSecondKey = ({ target }: MouseEvent): boolean => isSecondEnter() && before?.target === target

/** Nor does it reach what lies around the button, such as a form or a panel that any press closes. */
function ignore(press: Press): void {
  press.preventDefault()
  press.stopPropagation()
}

/**
 * For every button that a second press would turn back, or whose press may bring another one under the finger: answers,
 * toggles, "Remove", "Add". The second press of a double one does nothing. Tablets count the presses of an event as one
 * each time.
 */
export const singlePress =
  (act?: (press: Press) => void) =>
  (press: Press): void => {
    if (isSecond(press.nativeEvent) || isSecondKey(press.nativeEvent)) ignore(press)
    else act?.(press)
  }

/**
 * For a "Save" that a press on another button may bring under the finger. Its own presses all count: who is told what is
 * missing may press again at once.
 */
export const ownPress =
  (act?: () => void) =>
  (press: Press): void => {
    if (isSecond(press.nativeEvent) && !press.currentTarget.contains(before?.target as Node)) ignore(press)
    else act?.()
  }
