import type { MouseEvent as Press } from 'react'

const [SOON, NEAR] = [500, 30]

interface Heard {
  readonly press: MouseEvent
  /** A busy page hears of a press late. Until then nothing has happened, and people press again. */
  readonly at: number
}

/** The last two presses, wherever they were. */
let [last, before]: (Heard | undefined)[] = []

window.addEventListener(
  'click',
  press => {
    // A press on a field's words comes again, as one of the field. One on a button among them doesn't.
    const target = press.target as Element
    const { control } = target.closest?.('label') ?? {}
    if (control && control !== target && !target.closest('button')) return
    before = last
    last = { press, at: new Event('now').timeStamp }
  },
  { capture: true },
)

/** Between the presses of a double one nobody types or chooses anything. The tick of a box is the press itself. */
window.addEventListener(
  'input',
  ({ target }) => {
    if ((target as HTMLInputElement).type !== 'checkbox') last = undefined
  },
  { capture: true },
)

const isSoon = ({ timeStamp }: MouseEvent) => before !== undefined && timeStamp - before.at < SOON

/** Whether a press by mouse or finger is the second of a double one, wherever the first has moved things. */
export function isSecond(press: MouseEvent): boolean {
  const isFromKeyboard = press.detail === 0
  if (!before || isFromKeyboard) return false
  const { clientX, clientY } = before.press
  return isSoon(press) && Math.hypot(press.clientX - clientX, press.clientY - clientY) < NEAR
}

/**
 * Whether the last press is the second of a double Enter, which must not submit a form that the first has led into. The
 * browser presses a form's button for an Enter in one of its fields.
 */
export const isSecondEnter = (): boolean => last?.press.detail === 0 && before?.press.detail === 0 && isSoon(last.press)

/** Enter pressed twice on one button. A quick hand may well go on to another one by then. */
const isSecondKey = ({ target }: MouseEvent): boolean => isSecondEnter() && before?.press.target === target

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
 * For what closes a dialog. It has the focus first, or may lie where the dialog was opened: the second press of a double
 * one leaves that open.
 */
export const closingPress = (close?: () => void) => singlePress(() => isSecondEnter() || close?.())

/** Whether a press is the second of a double one that began on something else. */
export const isStray = (press: MouseEvent, own: Element): boolean =>
  isSecond(press) && !own.contains(before?.press.target as Node)

/**
 * For a "Save" or "Back" that a press on another button may bring under the finger. Its own presses all count: who is told
 * what is missing may press again at once.
 */
export const ownPress =
  (act?: (press: Press<HTMLButtonElement>) => void) =>
  (press: Press<HTMLButtonElement>): void => {
    if (isStray(press.nativeEvent, press.currentTarget)) ignore(press)
    else act?.(press)
  }
