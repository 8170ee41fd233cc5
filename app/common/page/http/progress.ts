/** Gives a request up once nothing has moved for so many milliseconds. */
export function watchProgress(patience: number | undefined) {
  const controller = new AbortController()
  let moved = performance.now()
  const onProgress = () => {
    moved = performance.now()
  }
  // A download makes thousands of requests, and timers set anew at each progress would take a part of its time.
  const look = () => {
    const left = moved + (patience ?? 0) - performance.now()
    if (left > 0) timer = setTimeout(look, left)
    else controller.abort()
  }
  let timer = patience && setTimeout(look, patience)
  return { signal: controller.signal, ...(patience && { onProgress }), end: () => clearTimeout(timer) }
}
