const frame = () => new Promise(requestAnimationFrame)
const afterFrame = () => new Promise<number>(done => setTimeout(() => done(performance.now())))

/** The moment from which what was just changed can be seen. */
export const painted = () => frame().then(afterFrame)

/** In milliseconds. */
const PATIENCE = 60_000

/** The same for the first frame that has these fields. */
export async function paintedWith(
  areThere: (fields: Element[]) => boolean,
  field = '.form-field-wrap',
): Promise<number> {
  const start = performance.now()
  do {
    await frame()
    if (performance.now() - start > PATIENCE) throw new Error(`The form stays at: ${document.body.textContent}`)
  } while (!areThere([...document.querySelectorAll(field)]))
  return afterFrame()
}

/** Answers what tells the time from the press of the last key until its letter can be seen. */
export function watchKeys(): () => Promise<number> {
  let lastKey: Promise<number>
  document.addEventListener('keydown', ({ timeStamp }) => {
    // Not before the letter is in the field: a frame may lie between the two events.
    const typed = new Promise(done => document.addEventListener('input', done, { once: true }))
    lastKey = typed.then(painted).then(end => end - timeStamp)
  })
  return () => lastKey
}
