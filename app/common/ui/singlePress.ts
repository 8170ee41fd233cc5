import type { MouseEvent } from 'react'

const [SOON, NEAR] = [500, 30]

let last = { x: 0, y: 0, time: Number.NEGATIVE_INFINITY }

/**
 * For a button whose press may bring another one under the finger, or turn it into its opposite: the second press of a
 * double one does nothing. Tablets count the presses of an event as one each time.
 */
export const singlePress =
  (act: () => void) =>
  ({ clientX: x, clientY: y, detail, timeStamp: time }: MouseEvent): void => {
    const isFromKeyboard = detail === 0
    const isSecond = time - last.time < SOON && Math.hypot(x - last.x, y - last.y) < NEAR
    last = { x, y, time }
    if (isFromKeyboard || !isSecond) act()
  }
