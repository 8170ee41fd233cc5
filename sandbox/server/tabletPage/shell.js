// What the tablet's shell does around a packaged page: the page begins when the shell is there, and hears of it by the
// ready event.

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

  /** Scripts that are not `async` load side by side and run in their order, as they would have in the page. */
  const wake = waiting =>
    new Promise((onload, onerror) =>
      waiting.replaceWith(
        Object.assign(document.createElement('script'), { src: waiting.src, async: false, onload, onerror }),
      ),
    )

  const runScripts = () => Promise.all([...document.querySelectorAll('script[type="text/x-waiting"]')].map(wake))

  Promise.all([inControl(), parsed])
    .then(runScripts)
    .then(() => {
      isReady = true
      document.dispatchEvent(new Event('deviceready'))
    })
}
