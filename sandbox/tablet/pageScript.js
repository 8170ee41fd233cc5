// The native objects of the tablet's shell, as a page finds them: every call waits for its answer.

{
  const objects = [
    'AndroidOfflineService',
    'AndroidConfigDbService',
    'AndroidConceptDbService',
    'AndroidLocationDbService',
    'AndroidFormDbService',
    'AppUpdateService',
  ]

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

  for (const object of objects) {
    const methods = {
      get: (_, method) =>
        typeof method === 'string' && method !== 'then' ? (...args) => call(object, method, args) : undefined,
    }
    window[object] = new Proxy({}, methods)
  }
}
