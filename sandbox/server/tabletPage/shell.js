// What the tablet's shell does around a packaged page: the page begins when the shell is there, and hears of it by the ready event.

{
  let isReady = false
  const listen = document.addEventListener.bind(document)
  /** Who asks late is told at once, as on the tablet. */
  document.addEventListener = (name, listener, options) => {
    if (name === 'deviceready' && isReady) setTimeout(() => listener(new Event(name)))
    else listen(name, listener, options)
  }

  window.Keyboard = { hideFormAccessoryBar() {} }
  window.StatusBar = { styleDefault() {} }

  // Chromium keeps synchronous requests from service workers.
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method, address, isAsync = true, ...rest) {
    const { protocol, pathname, search } = new URL(address, location.href)
    open.call(this, method, !isAsync && protocol === 'https:' ? pathname + search : address, isAsync, ...rest)
  }

  const inControl = async () => {
    const workers = navigator.serviceWorker
    if (workers.controller) return
    await workers.register('/android_asset/www/shell/worker.js', { scope: '/android_asset/www/' })
    const controlled = new Promise(done => workers.addEventListener('controllerchange', done, { once: true }))
    const { active } = await workers.ready
    if (workers.controller) return
    active.postMessage('take control')
    await controlled
  }

  const parsed = new Promise(done => listen('DOMContentLoaded', done, { once: true }))

  /** Runs the page's own scripts, which have waited in the page, one after another. */
  const runScripts = async () => {
    for (const waiting of document.querySelectorAll('script[type="text/x-waiting"]')) {
      const script = document.createElement('script')
      for (const { name, value } of waiting.attributes) if (name !== 'type') script.setAttribute(name, value)
      await new Promise((loaded, failed) => {
        script.onload = loaded
        script.onerror = failed
        waiting.replaceWith(script)
      })
    }
  }

  Promise.all([inControl(), parsed])
    .then(runScripts)
    .then(() => {
      isReady = true
      document.dispatchEvent(new Event('deviceready'))
    })
}
