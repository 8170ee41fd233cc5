import { asStoreFailure } from '../../app/common/offline/store/core/storeFailure'
import type { FailureAnswer } from '../../app/common/offline/store/tablet/nativeObjects'

type Method = (...args: unknown[]) => unknown

const isPlain = (value: unknown) => value === null || typeof value === 'string' || Number.isFinite(value)

function answerOf(method: Method, args: unknown[]): unknown {
  try {
    return method(...args) ?? null
  } catch (reason) {
    const { code, message } = asStoreFailure(reason)
    return JSON.stringify({ storeFailure: { code, message } } satisfies FailureAnswer)
  }
}

/**
 * A native object as a web view lets a page call it. A method is found only with its exact number of arguments, which
 * are texts, numbers or null, and an error crosses with nothing but a text.
 */
export function bridged<T extends object>(methods: T): T {
  const across =
    (name: string, method: Method): Method =>
    (...args) => {
      if (args.length !== method.length || !args.every(isPlain)) throw new Error(`Method not found: ${name}`)
      return answerOf(method, args)
    }
  return Object.fromEntries(Object.entries(methods).map(([name, method]) => [name, across(name, method)])) as T
}
