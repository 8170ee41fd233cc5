import type { Plugin } from 'vite'

const GLUE = /@sqlite\.org\/sqlite-wasm\/dist\/sqlite3-bundler-friendly/
const PART = /\n\t\tsqlite3ApiBootstrap\.initializers\.push\(function\(sqlite3\) \{\n[\s\S]*?\n\t\t\}\);(?=\n)/g

/**
 * Parts of SQLite's package that the store does without, by a text that only they hold: a worker of its own, tables made
 * of scripts, and the ways of keeping files that `BrowserFiles` turns off.
 */
const UNUSED = [
  'sqlite3.initWorker1API = function',
  'const vtab = Object.create(null);',
  'if (sqlite3.config.disable?.vfs?.kvvfs) return;',
  'const opfsUtil = sqlite3.opfs = Object.create(null);',
  'const installOpfsVfs = ',
  'const installOpfsWlVfs = ',
]

/**
 * Every page of the browser app waits until the store's worker has read its script, which the browser doesn't keep
 * compiled as it does a page's.
 */
export const smallerSqlite: Plugin = {
  name: 'smaller-sqlite',
  transform(code, id) {
    if (!GLUE.test(id)) return undefined
    const parts = code.match(PART) ?? []
    const removed = UNUSED.map(text => {
      const [part, ...others] = parts.filter(each => each.includes(text))
      if (!part || others.length > 0) throw new Error(`SQLite's package has changed: one part should hold "${text}"`)
      return part
    })
    return { code: removed.reduce((rest, part) => rest.replace(part, () => ''), code), map: null }
  },
}
