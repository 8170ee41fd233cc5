type Method = (...args: unknown[]) => unknown

const isPlain = (value: unknown) => value === null || typeof value === 'string' || Number.isFinite(value)

/**
 * A native object as a web view lets a page call it. A method is found only with its exact number of arguments, which
 * are texts, numbers or null. Of a failure nothing crosses but that there was one.
 */
export function bridged<T extends object>(methods: T): T {
  const across =
    (method: Method): Method =>
    (...args) => {
      if (args.length !== method.length || !args.every(isPlain)) throw new Error('Method not found')
      try {
        return method(...args) ?? null
      } catch {
        throw new Error('Java exception was raised during method invocation')
      }
    }
  return Object.fromEntries(Object.entries(methods).map(([name, method]) => [name, across(method)])) as T
}
