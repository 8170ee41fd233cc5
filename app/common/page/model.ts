import { configure, makeAutoObservable, observable, observableRef, observableShallow } from 'mobx'

configure({ enforceActions: 'never' })

/**
 * Makes a model observable and keeps the identity of everything it holds. `except` names fields to leave alone
 * (`false`) or to treat otherwise.
 */
export function model<T extends object>(self: T, except: Record<string, unknown> = {}): T {
  const fields = Object.entries(self).map(([name, value]) => [
    name,
    Array.isArray(value) ? observableShallow : observableRef,
  ])
  return makeAutoObservable(self, { ...Object.fromEntries(fields), ...except } as never)
}

/** One list that several models share: observed itself, its items left as they are. */
export const list = <T>(items: T[] = []) => observable.array(items, { deep: false })
