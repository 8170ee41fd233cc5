const frame = () => new Promise(requestAnimationFrame)
const afterFrame = () => new Promise<number>(done => setTimeout(() => done(performance.now())))

/** The moment from which what was just changed can be seen. */
export const painted = () => frame().then(afterFrame)

/** The same for the first frame that has these fields. */
export async function paintedWith(areThere: (fields: Element[]) => boolean): Promise<number> {
  do await frame()
  while (!areThere([...document.querySelectorAll('.form-field-wrap')]))
  return afterFrame()
}
