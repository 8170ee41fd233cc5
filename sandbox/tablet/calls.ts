import { memoryDatabases } from '../../app/common/offline/store/core/memoryDatabases'
import type { NativeObjects } from '../../app/common/offline/store/nativeObjects'
import { nativeObjects } from './nativeObjects'

export type NativeAnswer = { readonly answer: unknown } | { readonly failure: object }

const tablets = new Map<string, Promise<NativeObjects>>()

function tabletOf(device: string): Promise<NativeObjects> {
  const tablet = tablets.get(device) ?? memoryDatabases().then(databases => nativeObjects(databases))
  tablets.set(device, tablet)
  return tablet
}

/**
 * Carries out what a page asks of a native object. Each tablet has databases of its own, gone when the sandbox ends.
 * Mounted as `app.post('/native', async request => request.json(await handleNativeCall(...(await request.req.json()))))`.
 */
export async function handleNativeCall(device: string, object: keyof NativeObjects, method: string, args: readonly unknown[]): Promise<NativeAnswer> {
  const target = (await tabletOf(device))[object] as unknown as Readonly<Record<string, (...args: readonly unknown[]) => unknown>>
  try {
    return { answer: target[method]?.(...args) ?? null }
  } catch (failure) {
    return { failure: { ...(failure as Error), message: (failure as Error).message } }
  }
}
