/** Runs in the page: milliseconds from a press until a new element that the selector names is painted. */
export function untilPainted(button: HTMLElement, shows: string): Promise<number> {
  const old = new Set(document.querySelectorAll(shows))
  const start = performance.now()
  return new Promise((done, fail) => {
    setTimeout(() => fail(new Error(`The press has not brought "${shows}"`)), 30_000)
    const observer = new MutationObserver(() => {
      if ([...document.querySelectorAll(shows)].every(element => old.has(element))) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
    })
    observer.observe(document, { childList: true, subtree: true })
    button.click()
  })
}
