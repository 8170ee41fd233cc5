/**
 * Posts the answers that are there at one moment together. None waits for one that is yet to come: while another window
 * keeps the files, each call can take a minute to fail.
 */
export async function answerTogether<C, A>(
  calls: readonly C[],
  answerTo: (call: C) => Promise<A>,
  post: (answers: readonly A[]) => void,
): Promise<void> {
  const ready: A[] = []
  const send = () => {
    if (ready.length) post(ready.splice(0))
  }
  const answers = calls.map(async call => {
    // Calls that wait for nothing are all answered before the browser comes to this.
    if (ready.push(await answerTo(call)) === 1) setTimeout(send)
  })
  await Promise.all(answers)
  send()
}
