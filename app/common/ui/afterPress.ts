let isPressed = false
const waiting: (() => void)[] = []

const end = () => {
  isPressed = false
  for (const act of waiting.splice(0)) act()
}

window.addEventListener('mousedown', () => (isPressed = true), { capture: true })
// A press that drags something, or opens a menu, ends without a `mouseup`.
for (const type of ['mouseup', 'dragend', 'keydown']) window.addEventListener(type, end, { capture: true })

/**
 * For what a field does as it is left. If that is by a press, it waits until the press has found its button: one that is
 * moved away by then would not hear of it. Tablets tell of a touch as of a mouse.
 */
export function afterPress(act: () => void): void {
  if (isPressed) waiting.push(act)
  else act()
}
