/** How long a person waits: from a key, a press or a choice until its result can be seen. */
import type { Locator, Page } from '@playwright/test'
import { PATIENCE } from '../../tests/expect'

declare const waits: Promise<number[]>

interface Awaited {
  readonly patience: number
  readonly selectors: readonly (string | undefined)[]
}

/** Runs in the page. Without a selector it waits for the frame after the input has been taken. */
function watchNextInput({ patience, selectors }: Awaited): void {
  const [begun, taken] = [
    ['keydown', 'click', 'input'],
    ['click', 'input'],
  ].map(async types => {
    const heard = new AbortController()
    const { timeStamp } = await new Promise<Event>(done => {
      for (const type of types) addEventListener(type, done, { capture: true, signal: heard.signal })
    })
    heard.abort()
    return timeStamp
  })
  const waits = selectors.map(async selector => {
    if (!selector) await taken
    else {
      const old = new Set(document.querySelectorAll(selector))
      await new Promise<void>((done, fail) => {
        const limit = setTimeout(() => fail(new Error(`The input has not brought "${selector}"`)), patience)
        new MutationObserver((_, observer) => {
          if ([...document.querySelectorAll(selector)].every(element => old.has(element))) return
          observer.disconnect()
          done(clearTimeout(limit))
        }).observe(document, { childList: true, subtree: true, attributeFilter: ['class', 'data-state'] })
      })
    }
    await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
    return performance.now() - Number(await begun)
  })
  Object.assign(window, { waits: Promise.all(waits) })
}

type Input = () => Promise<unknown>

/** For each selector the milliseconds from the input until a new element that it names is painted. */
export async function waitsAfter(page: Page, input: Input, shows: readonly (string | undefined)[]): Promise<number[]> {
  await page.evaluate(watchNextInput, { patience: PATIENCE, selectors: shows })
  await input()
  return page.evaluate(() => waits)
}

export const waitAfter = async (page: Page, input: Input, shows?: string) =>
  Number((await waitsAfter(page, input, [shows]))[0])

/** A press without a pointer, so that the driving tool's own checks don't run beside what is measured. */
export const pressOf = (button: Locator) => () => button.evaluate((element: HTMLElement) => element.click())

export const waitAfterPress = (button: Locator, shows: string) => waitAfter(button.page(), pressOf(button), shows)

/** Types into the field that has the focus: for each key the wait for its letter. */
export async function waitsOfTyping(page: Page, text: string): Promise<number[]> {
  const times = []
  for (const letter of text) times.push(await waitAfter(page, () => page.keyboard.press(letter)))
  return times
}
