/*
 * Puts a prefix before what `initSchema` answers and takes it off string arguments of the other
 * methods, so the wrapped shell still sees plain names.
 */
import type { NativeObjects } from '../../app/common/offline/store/tablet/nativeObjects'

const KEY = /^key of /

/** A shell whose keys are not the names of its databases. */
export function withOwnKeys({ AndroidOfflineService: shell, ...others }: NativeObjects): NativeObjects {
  const named = (argument: unknown) => (typeof argument === 'string' ? argument.replace(KEY, '') : argument)
  const methods = Object.entries(shell).map(([name, method]) => [
    name,
    (...args: unknown[]) => Reflect.apply(method, shell, args.map(named)),
  ])
  const initSchema = (name: string) => `key of ${shell.initSchema(name)}`
  // Comes after the spread, to replace the plain forwarder of that name.
  return { ...others, AndroidOfflineService: { ...Object.fromEntries(methods), initSchema } }
}
