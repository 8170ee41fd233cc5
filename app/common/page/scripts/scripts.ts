import type { QuickJSWASMModule } from 'quickjs-emscripten-core'
import { shareCall } from '../../util/calls/shareCall'
import { fetchedCode } from '../http/fetchedCode'
import { Script, ScriptFailure, type ScriptOptions } from './script'

/**
 * In pages of 64 KB: from 16 to 64 MB, for all scripts together.
 * The engine's own limit looks at each allocation alone, and would let a script take the device's whole memory.
 */
const MEMORY = { initial: 256, maximum: 1024 }

function unpack(packed: string): Promise<ArrayBuffer> {
  const text = atob(packed)
  const bytes = new Uint8Array(text.length)
  for (let place = 0; place < text.length; place++) bytes[place] = text.charCodeAt(place)
  return new Response(new Response(bytes).body?.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer()
}

/** It weighs as much as all the rest of a page, so it is brought only when a script is to run. */
async function loadEngine(): Promise<QuickJSWASMModule> {
  const [{ newQuickJSWASMModuleFromVariant, newVariant }, { default: variant }, wasmBinary] = await Promise.all([
    import('quickjs-emscripten-core'),
    import('@jitl/quickjs-wasmfile-release-sync'),
    import('packed:@jitl/quickjs-wasmfile-release-sync/wasm').then(file => unpack(file.default)),
  ])
  return newQuickJSWASMModuleFromVariant(
    newVariant(variant, { wasmBinary, wasmMemory: new WebAssembly.Memory(MEMORY) }),
  )
}

/**
 * Runs the scripts that the implementation's configuration supplies, shut off from the page, its storage and the
 * network.
 * A state whose screens run scripts awaits `ready` among its resolves; everything after that is synchronous.
 */
export class Scripts {
  private engine: QuickJSWASMModule | undefined
  private readonly bringEngine = shareCall(loadEngine)
  private readonly loaded = new Map<string, Script | ScriptFailure>()

  /** An engine that has failed to come is asked for again by the next call. */
  async ready(): Promise<void> {
    this.engine ??= await fetchedCode(this.bringEngine())
  }

  /** Runs a text once. The same text with the same options answers the same script, or the same failure, again. */
  load(text: string, options: ScriptOptions = {}): Script {
    const key = JSON.stringify([text, options])
    const script = this.loaded.get(key) ?? this.start(text, options)
    this.loaded.set(key, script)
    if (script instanceof ScriptFailure) throw script
    return script
  }

  private start(text: string, options: ScriptOptions): Script | ScriptFailure {
    if (!this.engine) throw new Error('Scripts are not ready yet')
    try {
      return new Script(this.engine, text, options)
    } catch (failure) {
      if (failure instanceof ScriptFailure) return failure
      throw failure
    }
  }
}
