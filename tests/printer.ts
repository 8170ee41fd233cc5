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
    // A sandboxed frame may have printed before this script reaches it: there the page puts the printer into its markup.
    if (window.origin === 'null') return
    const readSheet = (): Sheet => ({
      // biome-ignore lint/performance/useDomNodeTextContent: what counts is what is seen on the paper.
      text: document.body.innerText,
      markup: document.body.innerHTML,
      pictures: Object.fromEntries(
        [...document.images].map(image => [image.id || image.className, image.naturalWidth]),
      ),
      values: [...document.querySelectorAll('input')].map(input => input.value),
    })
    const take = (sheet: Sheet) => Reflect.get(window, 'takeSheet')(sheet)
    window.print = () => take(readSheet())
    window.addEventListener('message', ({ data }) => data?.sheet && take(data.sheet))
    const printer = `<script>
      document.currentScript.remove()
      window.print = () => parent.postMessage({ sheet: (${readSheet})() }, '*')
    </script>`
    Object.defineProperty(HTMLIFrameElement.prototype, 'srcdoc', {
      set(this: HTMLIFrameElement, markup: string) {
        this.setAttribute('srcdoc', markup + printer)
      },
    })
  })
  return async () => {
    await expect.poll(() => sheets.length).toBe(1)
    return sheets.pop() as Sheet
  }
}
