import type { QuickJSWASMModule } from 'quickjs-emscripten-core'
import { shareCall } from '../../util/calls/shareCall'
import { fetchedCode } from '../http/fetchedCode'
import { LoadedScripts, SCRIPT_MEMORY } from './loadedScripts'

function unpack(packed: string): Promise<ArrayBuffer> {
  const text = atob(packed)
  const bytes = new Uint8Array(text.length)
  for (let place = 0; place < text.length; place++) bytes[place] = text.charCodeAt(place)
  return new Response(new Response(bytes).body?.pipeThrough(new DecompressionStream('gzip'))).arrayBuffer()
}

/** It weighs as much as all the rest of a page, so it is brought only when a script is to run. */
async function loadEngine(): Promise<QuickJSWASMModule> {
  const [start, { default: variant }, wasmBinary] = await Promise.all([
    // Of a package that is fetched whole, the build would keep what nobody uses.
    import('quickjs-emscripten-core').then(({ newQuickJSWASMModuleFromVariant, newVariant }) => ({
      newQuickJSWASMModuleFromVariant,
      newVariant,
    })),
    import('@jitl/quickjs-wasmfile-release-sync'),
    import('packed:@jitl/quickjs-wasmfile-release-sync/wasm').then(file => unpack(file.default)),
  ])
  const settings = { wasmBinary, wasmMemory: new WebAssembly.Memory(SCRIPT_MEMORY) }
  return start.newQuickJSWASMModuleFromVariant(start.newVariant(variant, settings))
}

/**
 * Runs the scripts that the implementation's configuration supplies, shut off from the page, its storage and the
 * network.
 * A state whose screens run scripts awaits `ready` among its resolves; everything after that is synchronous.
 */
export class Scripts extends LoadedScripts {
  private readonly bringEngine = shareCall(loadEngine)

  /** An engine that has failed to come is asked for again by the next call. */
  async ready(): Promise<void> {
    this.engine ??= await fetchedCode(this.bringEngine())
  }
}
