const frame = () => new Promise(requestAnimationFrame)
const afterFrame = () => new Promise<number>(done => setTimeout(() => done(performance.now())))

/** The moment from which what was just changed can be seen. */
export const painted = () => frame().then(afterFrame)

/** The same for the first frame that has these fields. */
export async function paintedWith(
  areThere: (fields: Element[]) => boolean,
  field = '.form-field-wrap',
): Promise<number> {
  do await frame()
  while (!areThere([...document.querySelectorAll(field)]))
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
