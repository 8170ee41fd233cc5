const frame = () => new Promise(requestAnimationFrame)
const afterFrame = () => new Promise<number>(done => setTimeout(() => done(performance.now())))

/** The moment from which what was just changed can be seen. */
export const painted = () => frame().then(afterFrame)

/** In milliseconds. */
const PATIENCE = { form: 60_000, letter: 30_000 }

/** The same for the first frame that has these fields. */
export async function paintedWith(
  areThere: (fields: Element[]) => boolean,
  field = '.form-field-wrap',
): Promise<number> {
  const start = performance.now()
  do {
    await frame()
    if (performance.now() - start > PATIENCE.form) throw new Error(`The form stays at: ${document.body.textContent}`)
  } while (!areThere([...document.querySelectorAll(field)]))
  return afterFrame()
}

function lostLetter(key: string): Error {
  const focused = document.activeElement as HTMLInputElement
  const { outerHTML } = focused.cloneNode() as Element
  const held = JSON.stringify(focused.value)
  return new Error(`The key "${key}" shows no letter. The focus is on ${outerHTML}, which holds ${held}`)
}

/** Answers what tells the time from the press of the last key until its letter can be seen. */
export function watchKeys(): () => Promise<number> {
  let lastKey: { readonly key: string; readonly seen: Promise<number> }
  let take = () => {}
  document.addEventListener('keydown', ({ key, timeStamp }) => {
    // Not before the letter is in the field: a frame may lie between the two events.
    const typed = new Promise<void>(done => {
      take = done
    })
    lastKey = { key, seen: typed.then(painted).then(end => end - timeStamp) }
  })
  document.addEventListener('input', () => take())
  // Nobody asks after a key that brings no letter, such as Tab.
  return () =>
    new Promise((done, fail) => {
      const { key, seen } = lastKey
      const limit = setTimeout(() => fail(lostLetter(key)), PATIENCE.letter)
      void seen.then(done).then(() => clearTimeout(limit))
    })
}
