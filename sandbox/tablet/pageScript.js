// The native objects of the tablet's shell, as a page finds them: every call waits for its answer.

{
  /** Each browser profile is a tablet of its own. */
  const device = /(?:^|; )tablet=([^;]+)/.exec(document.cookie)?.[1] ?? String(Math.random()).slice(2)
  // biome-ignore lint/suspicious/noDocumentCookie: the page begins with this, and a cookie outlives what the app clears
  document.cookie = `tablet=${device}; path=/; max-age=31536000`

  const call = (object, method, args) => {
    if (args.includes(undefined)) throw new Error(`Method not found: ${method}`)
    const request = new XMLHttpRequest()
    request.open('POST', '/native', false)
    request.send(JSON.stringify([device, object, method, args]))
    const { answer, failure } = JSON.parse(request.responseText)
    if (failure) throw new Error(failure)
    return answer
  }

  // The server puts the list of methods before this script.
  for (const [object, methods] of Object.entries(nativeMethods)) {
    const named = Object.keys(methods).map(method => [method, (...args) => call(object, method, args)])
    window[object] = Object.fromEntries(named)
  }
}
