/**
 * Runs first in every script's context, and answers the one function through which the page asks the script for
 * anything.
 * `bridge` is for scripts' own preludes: it holds the functions that the page lends to the call under way.
 * `encode` and `decode` are the other end of `scriptValues.ts`.
 */
export const SCRIPT_PRELUDE = `
(() => {
  const { __call, __print, __localize } = globalThis
  // Scripts that forget a \`var\` give other meanings to such names too.
  const { Date, Error, JSON, Number, Object, String, Symbol, TypeError } = globalThis
  for (const name of ['__call', '__print', '__localize']) delete globalThis[name]

  const encode = value =>
    JSON.stringify(value, function (key, plain) {
      return this[key] instanceof Date ? { $date: this[key].getTime() } : plain
    }) ?? ''
  // Registration knows an age by its parts, the clinical page as whole years: one rule serves both.
  const compared = value => {
    if ((value?.years ?? null) !== null && 'months' in value && 'days' in value)
      Object.defineProperty(value, Symbol.toPrimitive, { value: () => Number(value.years) })
    return value
  }
  const revive = (_, value) => (value?.$date !== undefined ? new Date(value.$date ?? NaN) : value?.$unset ? undefined : compared(value))
  const decode = text => (text === '' ? undefined : JSON.parse(text, revive))

  const printed = value => (typeof value === 'object' && !(value instanceof Error) ? encode(value) : String(value))
  const printer = level => (...values) => void __print(encode([level, values.map(printed)]))
  globalThis.console = Object.fromEntries(['log', 'debug', 'info', 'warn', 'error'].map(level => [level, printer(level)]))
  globalThis.bridge = new Proxy({}, { get: (_, name) => (...values) => decode(__call(encode([name, values]))) })

  // The engine knows no languages, so the page answers.
  const localized = name => function (...options) { return decode(__localize(encode([name, [this, ...options]]))) }
  for (const name of ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString']) Date.prototype[name] = localized(name)
  Number.prototype.toLocaleString = localized('toLocaleString')
  String.prototype.localeCompare = localized('localeCompare')

  // What a call has left in a name of its own may be of another patient than the next one.
  const names = () => Object.getOwnPropertyNames(globalThis)
  const isWritable = name => Object.getOwnPropertyDescriptor(globalThis, name).writable
  let own
  const forget = () => {
    own ??= Object.fromEntries(names().filter(isWritable).map(name => [name, globalThis[name]]))
    Object.assign(globalThis, own)
    for (const name of names()) if (!Object.hasOwn(own, name)) delete globalThis[name]
  }

  const read = path => path.reduce((holder, name) => holder?.[name], globalThis)
  const operations = {
    read,
    hold: path => void path.reduce((holder, name) => (holder[name] ??= {}), globalThis),
    has: path => (read(path) ?? null) !== null,
    names: path => Object.keys(read(path) ?? {}),
    // An arrow before anything but a block answers what stands there.
    isSilent(path) {
      const text = String(read(path))
      return !/\\b(return|throw)\\b|\\[native code\\]/.test(text) && !/^(async\\s*)?(\\([^()]*\\)|[\\w$]+)\\s*=>\\s*[^\\s{]/.test(text)
    },
    call(path, values) {
      const target = read(path)
      if (typeof target !== 'function') throw new TypeError(path.join('.') + ' is not a function')
      return target.apply(read(path.slice(0, -1)), values)
    },
    callAnew(path, values) {
      forget()
      return operations.call(path, values)
    },
  }
  return question => {
    const [operation, path, values] = decode(question)
    return encode(operations[operation](path, values))
  }
})()
`
