/**
 * Runs first in every script's context. `invoke` and `describe` are called by the page, `bridge` by scripts' own preludes:
 * it holds the functions that the page lends to the call under way. Values cross as JSON with dates marked.
 */
export const SCRIPT_PRELUDE = `
(() => {
  const send = globalThis.__send
  delete globalThis.__send
  const encode = value => {
    const text = JSON.stringify(value, function (key, plain) {
      return this[key] instanceof Date ? { $date: this[key].getTime() } : plain
    })
    return text === undefined ? '' : text
  }
  const decode = text => (text === '' ? undefined : JSON.parse(text, (key, value) => (value && typeof value === 'object' && '$date' in value ? new Date(value.$date) : value)))
  const host = (name, values) => decode(send(name, encode(values)))
  const printed = value => (value instanceof Error ? String(value) : typeof value === 'string' ? value : encode(value))
  const print = level => (...values) => void host('console', [level, ...values.map(printed)])
  globalThis.console = { log: print('info'), info: print('info'), warn: print('warn'), error: print('error') }
  globalThis.bridge = new Proxy({}, { get: (_, name) => (...values) => host('bridge:' + String(name), values) })

  const find = path => path.reduce(([, value], name) => [value, value === undefined || value === null ? undefined : value[name]], [undefined, globalThis])
  return {
    hold(path) {
      path.reduce((holder, name) => (holder[name] ??= {}), globalThis)
    },
    describe(pathText) {
      const [, value] = find(decode(pathText))
      return encode({ type: value === null ? 'null' : typeof value, names: value && typeof value === 'object' ? Object.keys(value) : [], value })
    },
    invoke(pathText, valuesText) {
      const path = decode(pathText)
      const [holder, target] = find(path)
      if (typeof target !== 'function') throw new TypeError(path.join('.') + ' is not a function')
      return encode(target.apply(holder, decode(valuesText)))
    },
  }
})()
`
