const standIns = new WeakSet<object>()

/** Marks an empty answer, and all within it, as given without anybody having been asked. Its shape stays as it is. */
export function notOnDevice<T>(answer: T): T {
  if (answer instanceof Object) {
    standIns.add(answer)
    for (const part of Object.values(answer)) notOnDevice(part)
  }
  return answer
}

/** Whether this is a device's fixed answer, its `data` or its `results`: it means "not known", never "none". */
export const isNotOnDevice = (answer: unknown): boolean => answer instanceof Object && standIns.has(answer)

/** What was asked for is not kept on this device. */
export class NotOnDevice extends Error {
  override readonly name = 'NotOnDevice'
}

/** For those who work an answer into something else, which would lose the mark: fails for a device's fixed answer. */
export function known<T>(answer: T): T {
  if (isNotOnDevice(answer)) throw new NotOnDevice()
  return answer
}
