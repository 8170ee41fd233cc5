import type { NativeObjects } from '../../app/common/offline/store/tablet/nativeObjects'

const NOTHING = [undefined, null, '', 'null']

const turned = (_: string, part: unknown) =>
  part && typeof part === 'object' && !Array.isArray(part)
    ? Object.fromEntries(Object.entries(part).toReversed())
    : part

/**
 * A shell that somebody else has written: it gives the fields of a record in another order, and nothing in several ways.
 * As in a web view, a method works on its own object only.
 */
export function otherShell({ AppUpdateService, ...objects }: NativeObjects): NativeObjects {
  let nothings = 0
  const told = (answer: unknown) => {
    if (!answer) return NOTHING[nothings++ % NOTHING.length]
    return /^[{[]/.test(String(answer)) ? JSON.stringify(JSON.parse(String(answer)), turned, 1) : answer
  }
  const rewritten = (object: object) => {
    const methods = Object.entries(object).map(([name, method]) => [
      name,
      function (this: unknown, ...args: unknown[]) {
        if (this !== own) throw new Error("Java bridge method can't be invoked on a non-injected object")
        return told(Reflect.apply(method, object, args))
      },
    ])
    const own = Object.fromEntries(methods)
    return own
  }
  const others = Object.entries(objects).map(([name, object]) => [name, rewritten(object)])
  return { ...Object.fromEntries(others), AppUpdateService }
}
