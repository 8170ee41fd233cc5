import { posix } from 'node:path'
import type { Plugin } from 'vite'

const WORKER = /^assets\/worker-.*\.js$/

/**
 * The store's worker takes longer to start than a page's scripts take to come, so it is made before them. `StoreWorker`
 * takes it over; until then it touches no file.
 */
export const earlyStore: Plugin = {
  name: 'early-store',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle = {} }) {
      const worker = Object.keys(bundle).find(name => WORKER.test(name))
      if (!worker) return html
      const address = JSON.stringify(posix.relative(posix.dirname(path), `/${worker}`))
      const start = `(self.earlyStoreWorker = new Worker(${address})).onerror = () => delete self.earlyStoreWorker`
      return html.replace('</title>', `</title>\n    <script>${start}</script>`)
    },
  },
}
