/*
 * Keeps one set of native objects per device name in memory and calls their methods by name,
 * turning what they throw into a `failure` text.
 */
import { memoryDatabases } from '../../app/common/offline/store/core/memoryDatabases'
import type { NativeObjects } from '../../app/common/offline/store/tablet/nativeObjects'
import { nativeObjects } from './nativeObjects'

type NativeAnswer = { readonly answer: unknown } | { readonly failure: string }

const tablets = new Map<string, Promise<NativeObjects>>()

function tabletOf(device: string): Promise<NativeObjects> {
  const tablet = tablets.get(device) ?? memoryDatabases().then(databases => nativeObjects(databases))
  // The promise itself is kept, before anything is awaited, so two first calls at once from one
  // device share the same databases.
  tablets.set(device, tablet)
  return tablet
}

/**
 * Carries out what `pageScript.js` asks of a native object. Each tablet has databases of its own, gone when the sandbox
 * ends.
 */
export async function handleNativeCall(
  device: string,
  object: keyof NativeObjects,
  method: string,
  args: readonly unknown[],
): Promise<NativeAnswer> {
  const target = (await tabletOf(device))[object]
  try {
    const work: unknown = Reflect.get(target, method)
    if (typeof work !== 'function') throw new Error(`${object} has no method ${method}`)
    // JSON drops a key whose value is undefined, so such an answer goes as null.
    return { answer: work.apply(target, args) ?? null }
  } catch (reason) {
    return { failure: reason instanceof Error ? reason.message : String(reason) }
  }
}
