import { createEvent, fireEvent } from '@testing-library/react'

/** Presses a button that has taken the place of the last one, at this time of the clock. */
export function pressAt(button: HTMLElement, time: number): void {
  const click = createEvent.click(button, { detail: 1, clientX: 1200, clientY: 30 })
  Object.defineProperty(click, 'timeStamp', { value: time })
  fireEvent(button, click)
}
