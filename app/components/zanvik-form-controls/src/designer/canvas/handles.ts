/** What the views below a view offer it, by a number for each. */
export class Handles<T> {
  private readonly handles = new Map<number, T>()
  private readonly refs = new Map<number, (handle: T | null) => void>()

  /** The same function every time, so that a view that hasn't changed is not drawn again. */
  refOf(key: number): (handle: T | null) => void {
    const ref =
      this.refs.get(key) ?? (handle => void (handle ? this.handles.set(key, handle) : this.handles.delete(key)))
    this.refs.set(key, ref)
    return ref
  }

  get(key: number): T | undefined {
    return this.handles.get(key)
  }

  inOrder(): T[] {
    return [...this.handles].sort(([one], [other]) => one - other).map(([, handle]) => handle)
  }
}

export const positions = (count: number): number[] => Array.from({ length: count }, (_, position) => position)
