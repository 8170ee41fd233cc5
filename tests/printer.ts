import { type BrowserContext, expect } from '@playwright/test'

export interface Sheet {
  readonly text: string
  readonly markup: string
  /** The widths of the pictures that could be drawn, by their id or class. */
  readonly pictures: Readonly<Record<string, number>>
  readonly values: readonly string[]
}

/** Stands in for the printer. Answers a function that waits for the next sheet. */
export async function watchPrinter(context: BrowserContext): Promise<() => Promise<Sheet>> {
  const sheets: Sheet[] = []
  await context.exposeFunction('takeSheet', (sheet: Sheet) => sheets.push(sheet))
  await context.addInitScript(() => {
    window.print = () =>
      Reflect.get(
        window,
        'takeSheet',
      )({
        // biome-ignore lint/performance/useDomNodeTextContent: what counts is what is seen on the paper.
        text: document.body.innerText,
        markup: document.body.innerHTML,
        pictures: Object.fromEntries(
          [...document.images].map(image => [image.id || image.className, image.naturalWidth]),
        ),
        values: [...document.querySelectorAll('input')].map(input => input.value),
      })
  })
  return async () => {
    await expect.poll(() => sheets.length).toBe(1)
    return sheets.pop() as Sheet
  }
}
